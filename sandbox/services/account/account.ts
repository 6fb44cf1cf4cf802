/*
 * Answers requests about the signed-in account itself: its profile and usage, a new password,
 * deletion, and what its owner said to the terms and suggestions. Each endpoint pairs the shape of
 * a request with a handler that gets the visit, and a handler refuses by throwing a Decline.
 * Changing the password and deleting the account first demand proof of identity, either the
 * current password or a recent sign-in.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { flag, object, oneOf, optional, text } from '../../core/shape.ts'
import { payerOf, standingOf } from '../members/state.ts'
import { usageOf } from '../models/usage.ts'
import { identityOf, isFreshSignIn, securityOf } from './identity.ts'
import { checkPassword } from './phoneBinding.ts'
import { lang } from './signIn.ts'

export const accountEndpoints: Endpoints = {
  'GET /account/me': signedIn({}, ({ account, world }) => ({
    id: account.id,
    username: account.name,
    credits: payerOf(account, world).credits,
    subInfo: standingOf(account, world),
    identity: identityOf(account, world),
    authMethods: securityOf(account),
  })),

  'GET /account/usage': signedIn(
    { query: object({ daily: optional(oneOf('1')), year: optional(oneOf('current')) }) },
    ({ query, world }) => usageOf(world, query.daily === '1'),
  ),

  'POST /account/password': signedIn(
    {
      body: object({
        intent: oneOf('reset', 'change'),
        password: text,
        currentPassword: optional(text),
        lang,
      }),
    },
    (visit) => {
      const { account, body, token, world, say } = visit
      // An account without a password has none to show, so even a change then needs a fresh
      // sign-in, as a reset always does. The password that was sent along is ignored in both
      // cases.
      if (body.intent === 'change' && account.password) checkPassword(visit, body.currentPassword)
      else checkFreshSignIn(visit)
      // Comes after the proof of identity, so someone who fails that learns nothing about the new
      // password. Seven characters are refused, eight accepted.
      if (body.password.length < 8)
        throw new Decline(
          400,
          say('密码至少 8 位', 'Password must be at least 8 characters'),
          'password_too_short',
        )
      account.changePassword(body.password)
      world.relay.signOut(account, 'password_changed', token)
      // The new token has to be issued after the change, because a changed password ends the
      // tokens issued before it. The caller goes on with this one.
      return { ok: true, token: world.tokens.issue(account, token) }
    },
  ),

  'POST /account/delete-self': signedIn(
    { body: object({ currentPassword: optional(text), fresh: optional(flag) }) },
    (visit) => {
      if (visit.account.password) checkPassword(visit, visit.body.currentPassword)
      else checkFreshSignIn(visit)
      visit.world.removeAccount(visit.account)
      return { ok: true }
    },
  ),

  'POST /account/consent': signedIn(
    { body: object({ version: text, surface: oneOf('privacy-guide') }) },
    ({ account, body, world, say }) => {
      // Consent counts only for the current terms. A client that shows older ones gets a 409 and
      // nothing is recorded.
      if (body.version !== world.consentVersion) {
        const reason = say('协议已更新，请重新阅读', 'The terms have changed. Please review them again.')
        throw new Decline(409, reason, 'consent_outdated')
      }
      account.consent = { version: body.version, accepted: true }
      return { ok: true }
    },
  ),

  'POST /account/identity/ack': signedIn(
    { body: object({ what: oneOf('consent_declined', 'quick_login') }) },
    ({ account, body, world }) => {
      if (body.what === 'quick_login') account.suggestQuickLogin = false
      else account.consent = { version: world.consentVersion, accepted: false }
      return { ok: true }
    },
  ),
}

/**
 * Returns nothing when the sign-in is recent enough, so callers just carry on; otherwise it throws
 * a 403 that asks for a new sign-in.
 */
function checkFreshSignIn({ account, world, say }: SignedInVisit) {
  if (!isFreshSignIn(account, world))
    throw new Decline(403, say('请重新登录后再试', 'Sign in again, then retry.'), 'reauth_required')
}
