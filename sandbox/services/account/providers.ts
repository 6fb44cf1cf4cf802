/*
 * Plays the Apple and Google sides of signing in and linking. An Apple proof opens the account
 * linked to its Apple ID or yields a ticket, which the link completion trades for a new or
 * existing account and a lasting link. Google has no proof here: its pages act on accounts
 * directly and lead back to the app by a custom scheme. Apple's nonces, used codes, tickets and
 * links are kept per world, while the accounts carry flags that say whether a provider is linked.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, open, signedIn, type Visit } from '../../core/endpoint.ts'
import { object, oneOf, optional, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { authenticated, identityOf } from './identity.ts'
import { escapeHtml, page } from './pages.ts'
import { accountFor, once, provenPhone } from './phoneSignIn.ts'
import { checkConsent, isMainland, lang } from './signIn.ts'

const ticketMs = 10 * 60_000
const appleProof = { identityToken: text, authorizationCode: text, nonce: text, lang }
const target = oneOf('scheme', 'scheme-company')
const schemes = { scheme: 'pemberlo', 'scheme-company': 'pemberlo-company' }

/**
 * An Apple ID moves from tickets to links: the ticket holds it while its owner picks an account,
 * and the completion then stores the account's name under it.
 */
interface AppleState {
  nonces: Set<string>
  usedCodes: Set<string>
  /** Apple IDs by the ticket that lets their owner make or name an account. */
  tickets: Map<string, string>
  /** Account names by the Apple ID that opens them. */
  links: Map<string, string>
}

const apple = stateOf(
  (_: World): AppleState => ({
    nonces: new Set(),
    usedCodes: new Set(),
    tickets: new Map(),
    links: new Map(),
  }),
)

export const providerEndpoints: Endpoints = {
  'POST /auth/apple/nonce': open({ body: object({ lang }) }, ({ world }) => {
    const nonce = randomUUID()
    // readAppleProof accepts only nonces from this set, so a phone has to call here before it
    // signs in or links with Apple.
    apple(world).nonces.add(nonce)
    return { nonce }
  }),

  'POST /auth/apple/native': open(
    { body: object({ ...appleProof, surface: oneOf('apple'), consentVersion: optional(text) }) },
    (visit) => {
      const { world, body, hints } = visit
      // Comes before the proof is read, because reading spends the authorization code. After a 409
      // for outdated terms the phone can send the same proof again.
      checkConsent(visit, body.consentVersion)
      const appleId = readAppleProof(visit, body)
      // A link whose name finds no account doesn't fail; it leads to a ticket like an Apple ID
      // seen for the first time.
      const account = world.accounts.get(apple(world).links.get(appleId) ?? '')
      if (account) return authenticated(account, world)
      const ticket = randomUUID()
      apple(world).tickets.set(ticket, appleId)
      const expiresAt = world.clock.now() + ticketMs
      return { kind: 'link-required', ticket, expiresAt, needsPhone: isMainland(hints) }
    },
  ),

  'POST /auth/link/complete': open(
    {
      body: object({
        ticket: text,
        mode: oneOf('register', 'login'),
        username: text,
        password: text,
        surface: oneOf('link'),
        respond: oneOf('json'),
        consentVersion: optional(text),
        phonePending: optional(text),
        completionId: optional(text),
        lang,
      }),
    },
    (visit) => {
      const { world, body, hints, say } = visit
      checkConsent(visit, body.consentVersion)
      // Without a completionId a random one is used, which no later request can match, so a repeat
      // runs the work again and finds its ticket gone.
      const account = once(world, body.completionId ?? randomUUID(), () => {
        const appleId = apple(world).tickets.get(body.ticket)
        if (!appleId)
          throw new Decline(410, say('请重新通过 Apple 登录', 'Sign in with Apple again'), 'ticket_expired')
        // Only making an account needs the phone on the mainland; 'login' with the same hints goes
        // on without one.
        if (body.mode === 'register' && isMainland(hints) && !body.phonePending) {
          const reason = say(
            '在中国大陆注册需要先验证手机号',
            'Signing up in mainland China requires a verified phone',
          )
          throw new Decline(403, reason, 'phone_required_for_signup')
        }
        // Resolved before accountFor, so an unknown phone token throws before a new account is
        // made.
        const phone = body.phonePending ? { number: provenPhone(visit, body.phonePending) } : undefined
        const linked = accountFor(visit, body.mode, body.username, body.password)
        // Without a phone token an existing account keeps the number it has.
        if (phone) linked.phone = phone
        linked.appleLinked = true
        apple(world).links.set(appleId, linked.name)
        // Deleted last, so a wrong password or a taken name leaves the ticket usable for another
        // try.
        apple(world).tickets.delete(body.ticket)
        return linked
      })
      return authenticated(account, world)
    },
  ),

  'POST /account/apple/link': signedIn({ body: object(appleProof) }, (visit) => {
    const { account, world } = visit
    // The proof is read before anything is written: a used code or an unknown nonce throws, and
    // neither the link nor the flag changes.
    apple(world).links.set(readAppleProof(visit, visit.body), account.name)
    account.appleLinked = true
    return { ok: true, identity: identityOf(account, world) }
  }),

  'POST /account/apple/unlink': signedIn({ body: object({ lang }) }, ({ account, world }) => {
    const { links } = apple(world)
    // Links are keyed by Apple ID and one account may have several, so the whole map is searched.
    // A Map allows deleting the current entry while it is looped over.
    for (const [appleId, name] of links) if (name === account.name) links.delete(appleId)
    account.appleLinked = false
    return { ok: true }
  }),

  'GET /auth/google': open(
    { query: object({ app: target, lang, attempt: text, consent: optional(text) }) },
    ({ world, query }) => {
      // Loading the page already issues a token and renews signedInAt for each linked account,
      // before any link is followed. Following one only hands its token to the app.
      const links = [...world.accounts.values()]
        .filter(({ googleLinked }) => googleLinked)
        .map((account) => {
          const { token, username } = authenticated(account, world)
          const answer = new URLSearchParams({ token, user: username, attempt: query.attempt })
          return backLink(query.app, answer, username)
        })
      return page(
        'Google (sandbox)',
        links.join('') || '<p>No account of this sandbox is linked to Google.</p>',
      )
    },
  ),

  'POST /account/google/bind-start': signedIn(
    { body: object({ app: target, attempt: text }) },
    ({ account, body, origin }) => {
      // The app and attempt of the body plus the user are exactly the fields that the bind page
      // reads from its query.
      const query = new URLSearchParams({ ...body, user: account.name })
      return { url: `${origin.replace('http:', 'https:')}/account/google/bind?${query}` }
    },
  ),

  'GET /account/google/bind': open(
    { query: object({ app: target, attempt: text, user: text }) },
    ({ world, query: { app, attempt, user } }) => {
      const account = world.accounts.get(user)
      // Opening the page does the linking; its link only reports the result to the app. An unknown
      // user changes nothing and gets the same page.
      if (account) account.googleLinked = true
      return page(
        'Google (sandbox)',
        backLink(app, new URLSearchParams({ bound: 'google', attempt }), 'Link Google'),
      )
    },
  ),

  'POST /account/google/unbind': signedIn({}, ({ account }) => {
    account.googleLinked = false
    return { ok: true }
  }),
}

/**
 * The answer travels in the fragment. Its & signs become &#38; inside the attribute, and the
 * browser turns them back when it reads the link.
 */
const backLink = (app: keyof typeof schemes, answer: URLSearchParams, label: string) =>
  `<p><a href="${schemes[app]}://auth#${escapeHtml(String(answer))}">${escapeHtml(label)}</a></p>`

/** The sandbox's Apple puts nothing but the Apple ID into the identity token. A code works once. */
function readAppleProof(
  { world, say }: Visit,
  {
    identityToken,
    authorizationCode,
    nonce,
  }: { identityToken: string; authorizationCode: string; nonce: string },
) {
  const { nonces, usedCodes } = apple(world)
  if (!nonces.has(nonce) || usedCodes.has(authorizationCode))
    throw new Decline(
      400,
      say('Apple 授权已失效', 'This Apple authorization has expired'),
      'apple_code_invalid',
    )
  // Marked as soon as the proof passes, so whatever fails after this needs a new authorization
  // code.
  usedCodes.add(authorizationCode)
  return identityToken
}
