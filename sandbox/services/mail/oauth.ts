/*
 * Plays the relay's part in signing in to a mail provider. Starting makes a session and the
 * address of a page; on that page the user picks a mailbox or refuses, which is written into the
 * session; the device asks for the status and finally completes it, which puts the account into
 * its list. Tokens travel to and from the device sealed with the account's key, and renewing or
 * revoking starts from such a sealed bundle.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { seal, unseal } from '../../core/cipher.ts'
import { Decline, type Endpoints, open, signedIn } from '../../core/endpoint.ts'
import { count, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { escapeHtml, page } from '../account/pages.ts'
import { mailAccountsOf, uuid } from './accountList.ts'
import { postOfficeOf } from './post/PostOffice.ts'

type Provider = 'gmail' | 'outlook'

/**
 * Begins without any of the optional fields; the sign-in page sets agreed or refused, and
 * completion sets ack.
 */
interface Session {
  account: Account
  accountId: string
  provider: Provider
  expiresAt: number
  agreed?: { email: string; secret: string }
  refused?: true
  /** The answer to its completion. */
  ack?: object
}

interface SignIns {
  sessions: Map<string, Session>
  /** Providers with which this relay has nothing to do. */
  missing: Set<Provider>
}

export const mailSignInsOf = stateOf((_: World): SignIns => ({ sessions: new Map(), missing: new Set() }))

/**
 * Ten minutes, or 600,000 ms, by the world's clock.
 */
const sessionMs = 10 * 60_000

/** A sign-in that was begun, for those who come from the relay only by the account that began it. */
function sessionOf(world: World, id: string, account?: Account) {
  const session = mailSignInsOf(world).sessions.get(id)
  // Somebody else's session gets the same answer as an unknown id.
  if (!session || (account && session.account !== account))
    throw new Decline(404, 'There is no such sign-in', 'mail_oauth_not_found')
  // A completed session doesn't expire, so a late repeat of the completion still gets its answer.
  // An open one is good up to and including expiresAt.
  if (!session.ack && session.expiresAt < world.clock.now())
    throw new Decline(410, 'The sign-in has expired', 'mail_oauth_expired')
  return session
}

const kind = 'tovra.mail.account-credential.v1'

/** A secret on its way between the relay's sign-in service and a device. */
const bundled = (account: Account, accountId: string, email: string, secret: string) => ({
  accountId,
  email,
  credentialEnvelope: JSON.stringify({
    kind,
    accountId,
    email,
    ciphertext: seal(account.key, { message: { accountId, email, secret } }),
  }),
})

const bundle = object({ accountId: text, email: text, credentialEnvelope: text })
/**
 * The readable outside of an envelope; its ciphertext holds the payload below, which repeats
 * accountId and email beside the secret.
 */
const credential = object({ kind: oneOf(kind), accountId: text, email: text, ciphertext: text })
const payload = object({ accountId: text, email: text, secret: text })

/** The refresh token in such a secret. */
function openedToken(account: Account, { accountId, email, credentialEnvelope }: ReturnType<typeof bundle>) {
  const outside = credential(JSON.parse(credentialEnvelope), 'credentialEnvelope')
  const inside = payload(unseal(account.key, outside.ciphertext).message, 'what credentialEnvelope holds')
  // The plain bundle, the envelope and the sealed part must all name the same mailbox, or a secret
  // could be passed off as that of another one.
  for (const part of [outside, inside])
    if (part.accountId !== accountId || part.email !== email)
      throw new ShapeError('the credential is of another mailbox')
  // The secret is itself JSON: what the post office gave out when the user agreed or the token was
  // last renewed.
  const { refreshToken, provider } = JSON.parse(inside.secret)
  return { refreshToken: text(refreshToken, 'refreshToken'), provider: provider as Provider }
}

export const oauthEndpoints: Endpoints = {
  'POST /mail/oauth/start': signedIn(
    { body: object({ provider: oneOf('gmail', 'outlook'), accountId: optional(text) }) },
    ({ account, world, body: { provider, accountId = randomUUID() }, origin }) => {
      const { sessions, missing } = mailSignInsOf(world)
      if (missing.has(provider))
        throw new Decline(503, 'This provider is not set up', 'mail_oauth_not_configured')
      // The session has an id of its own, because accountId may be that of an account that signs
      // in once more.
      const id = randomUUID()
      const expiresAt = world.clock.now() + sessionMs
      sessions.set(id, { account, accountId, provider, expiresAt })
      return { id, accountId, authorizeUrl: `${origin}/sandbox/mail/sign-in?id=${id}`, expiresAt }
    },
  ),

  'GET /mail/oauth/status': signedIn({ query: object({ id: text }) }, ({ world, account, query }) => {
    const { agreed, refused, ack, expiresAt, accountId } = sessionOf(world, query.id, account)
    // Comes before the other states, so the credential isn't handed out again after completion.
    // Until then each request with an agreed session gets it, sealed anew.
    if (ack) throw new Decline(409, 'The sign-in is complete already', 'mail_oauth_consumed')
    if (refused) return { status: 'error', code: 'mail_oauth_denied', error: 'The user refused access' }
    if (!agreed) return { status: 'pending', expiresAt }
    return { status: 'ready', ...bundled(account, accountId, agreed.email, agreed.secret) }
  }),

  'POST /mail/oauth/complete': signedIn(
    { body: object({ sessionId: text, baseVersion: count, mutationId: uuid }) },
    ({ world, account, body }) => {
      const session = sessionOf(world, body.sessionId, account)
      // A repeat gets the first answer and puts nothing into the list. This has to precede the
      // version check, which compares with the list as it is now.
      if (session.ack) return session.ack
      const { agreed, accountId, provider } = session
      if (!agreed) throw new Decline(409, 'The user has not agreed yet', 'mail_oauth_pending')
      const list = mailAccountsOf(account)
      // An account that isn't in the list yet counts as version 0, so a first sign-in completes
      // with baseVersion 0. If the device says 2 and the list has 3, it gets a conflict with
      // currentVersion 3.
      const version = list.accounts.get(accountId)?.version ?? 0
      if (body.baseVersion !== version)
        throw new Decline(409, 'The account has changed', 'mail_account_conflict', {
          currentVersion: version,
        })
      session.ack = list.put(agreed.email, agreed.secret, { providerHint: provider }, accountId)
      return session.ack
    },
  ),

  'POST /mail/oauth/refresh': signedIn({ body: bundle }, ({ world, account, body }) => {
    // Renewing replaces the refresh token, so the bundle that came in can't be used again; the
    // device has to keep the one it gets back. A token that no grant holds gives undefined and
    // thus 401.
    const renewed = postOfficeOf(world).renew(openedToken(account, body).refreshToken)
    if (!renewed) throw new Decline(401, 'The user has to agree again', 'mail_oauth_reauth_required')
    return bundled(account, body.accountId, body.email, JSON.stringify(renewed))
  }),

  'POST /mail/oauth/revoke': signedIn({ body: bundle }, ({ world, account, body }) => {
    const { refreshToken, provider } = openedToken(account, body)
    // Access to Outlook isn't ended here: the grant stays, and the user is sent to the provider's
    // page.
    if (provider === 'outlook')
      return {
        revoked: false,
        code: 'mail_oauth_revoke_online_required',
        revokeUrl: 'https://account.live.com/consent/Manage',
      }
    // Nothing happens if no grant has this token, so revoking twice gives the same answer.
    postOfficeOf(world).disallow({ refreshToken })
    return { revoked: true }
  }),

  'GET /sandbox/mail/sign-in': open(
    { query: object({ id: text, as: optional(text), refuse: optional(oneOf('1')) }) },
    ({ world, query: { id, as, refuse } }) => {
      // The browser page has no signed-in account to compare, so the session id alone finds the
      // session.
      const session = sessionOf(world, id)
      const { provider, accountId, account } = session
      const office = postOfficeOf(world)
      const title = `Sign in to ${provider} (sandbox)`
      if (refuse) {
        session.refused = true
        return page(title, '<p>Refused. This page can be closed now.</p>')
      }
      if (as) {
        // The lookup ignores case and outer spaces; taking the owner's address stores the
        // mailbox's own spelling.
        const email = office.get(as).owner.address
        session.agreed = { email, secret: JSON.stringify(office.allow(email, provider)) }
        return page(title, '<p>Allowed. This page can be closed now.</p>')
      }
      // When the account is in the list already, only its own address is offered, so signing in
      // again can't lead to another mailbox by these links. Otherwise every address at the
      // provider is.
      const known = mailAccountsOf(account).accounts.get(accountId)?.config?.email
      const choices = (known ? [known] : office.addressesAt(provider)).map(
        (email) => `<p><a href="?id=${id}&as=${encodeURIComponent(email)}">${escapeHtml(email)}</a></p>`,
      )
      return page(
        title,
        `<p>Pemberlo wants to read and send your mail. Allow it as:</p>${choices.join('')}<p><a href="?id=${id}&refuse=1">Refuse</a></p>`,
      )
    },
  ),
}
