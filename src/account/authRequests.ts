/*
 * Sends a relay the requests for signing in by SMS, linking and resetting a password, and turns
 * its replies into typed results. The posts go through authPost, which gives a body or an
 * AuthFailure; failures are handed on unchanged, and bodies are checked before a caller gets
 * anything from them. The challenge from sendPhoneCode goes into verifyPhoneCode, which yields
 * either an account or a pending value for completePhoneSignUp.
 */
import { currentLocale } from '#i18n/locale.ts'
import { wsToHttpUrl } from '#relay/http/addresses.ts'
import { clientHintsAccepted } from '#relay/http/clientHints.ts'
import type { LoginConfigResult } from '#relay/http/loginConfig.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isConsentVersion } from '#shared/account/identity.ts'
import { defaultSignInConfig, signInPresentation } from '#shared/account/loginConfig.ts'
import {
  type AuthenticatedResult,
  type AuthFailure,
  badResponse,
  type PhoneChallenge,
  parseAuthenticated,
  parseChallenge,
} from './authReplies.ts'

type Fields = Record<string, unknown>

interface AuthPostOptions {
  lang?: string
  timeoutMs?: number
  bearer?: string
  fetchImpl?: typeof fetch
}

/**
 * For the posts that can end in a signed-in account; the other posts here leave the limit to
 * accountRequest.
 */
const completionTimeoutMs = 30_000

/** Posts to the sign-in API of a relay, signed in or not. It never fails: what went wrong stands in the result. */
export function authPost(
  base: string,
  path: string,
  body: Fields,
  { lang = currentLocale(), bearer, ...options }: AuthPostOptions = {},
): Promise<{ ok: true; status: number; body: Fields } | AuthFailure> {
  // An object with just httpAuth is enough for accountRequest, so a post needs an address but no
  // connected controller.
  const relay = { httpAuth: () => ({ base: wsToHttpUrl(base), token: bearer ?? '' }) }
  // The language goes both into the body and into the options. In the body it stands last, so it
  // wins over a lang that the caller put there.
  return accountRequest(
    relay,
    'POST',
    path,
    { ...body, lang },
    { ...options, lang, anonymous: !bearer, hints: clientHintsAccepted(base) },
  )
}

/**
 * Made for spreading into a body: a version that isConsentVersion turns down adds no field, and
 * the request goes out without it.
 */
export const consentField = (consentVersion: string | undefined) =>
  isConsentVersion(consentVersion) ? { consentVersion } : {}

export async function sendPhoneCode(
  base: string,
  { phone, requestId, consentVersion }: { phone: string; requestId: string; consentVersion?: string },
): Promise<{ ok: true; challenge: PhoneChallenge } | AuthFailure> {
  const reply = await authPost(base, '/auth/phone/send', {
    phone,
    requestId,
    ...consentField(consentVersion),
  })
  return reply.ok ? parseChallenge(reply.status, reply.body) : reply
}

/** How far the message has come. */
export interface CodeDelivery {
  status: string
}

/**
 * A reply without a readable status is still a success, with an empty text for it.
 */
export const readDelivery = ({ status }: Fields): CodeDelivery => ({
  status: typeof status === 'string' ? status : '',
})

export async function fetchPhoneCodeStatus(
  base: string,
  challenge: string,
): Promise<{ ok: true; delivery: CodeDelivery } | AuthFailure> {
  const reply = await authPost(base, '/auth/phone/status', { challenge })
  return reply.ok ? { ok: true, delivery: readDelivery(reply.body) } : reply
}

/** What a right code proves: an account that is signed in now, or a number that has none. */
export type VerifiedPhone =
  AuthenticatedResult | { kind: 'binding-required'; pending: string; expiresAt: number }

export async function verifyPhoneCode(
  base: string,
  request: { challenge: string; code: string; surface?: 'phone' | 'link' },
): Promise<{ ok: true; result: VerifiedPhone } | AuthFailure> {
  const reply = await authPost(
    base,
    '/auth/phone/verify',
    { ...request, respond: 'json' },
    { timeoutMs: completionTimeoutMs },
  )
  if (!reply.ok) return reply
  const { kind, pending, expiresAt } = reply.body
  // Any other kind is left to parseAuthenticated, which also makes the failure for an unknown one.
  if (kind !== 'binding-required') return parseAuthenticated(reply.status, reply.body)
  if (typeof pending !== 'string' || !pending)
    return badResponse(reply.status, 'binding-required without pending')
  // A missing expiry doesn't spoil the proof of the number: pending is handed on with 0 as its
  // expiry.
  const expiry = typeof expiresAt === 'number' ? expiresAt : 0
  return { ok: true, result: { kind, pending, expiresAt: expiry } }
}

/**
 * Finishes what verifyPhoneCode left open with binding-required; pending comes from there. Only an
 * authenticated reply counts as success, so a second binding-required ends as a bad response.
 */
export async function completePhoneSignUp(
  base: string,
  request: {
    mode: 'register' | 'link'
    pending: string
    username: string
    password: string
    completionId: string
  },
) {
  const reply = await authPost(
    base,
    '/auth/phone/complete',
    { ...request, surface: 'phone', respond: 'json' },
    { timeoutMs: completionTimeoutMs },
  )
  return reply.ok ? parseAuthenticated(reply.status, reply.body) : reply
}

interface LinkRequest {
  ticket: string
  mode: 'register' | 'login'
  username: string
  password: string
  consentVersion?: string
  /** A proven phone number, with the id under which the relay knows a repeated request. */
  phone?: { phonePending: string; completionId: string }
}

/**
 * Both consentVersion and phone are taken out of the request first: the one is checked by
 * consentField, the other has its two fields laid flat into the body. Without a phone, spreading
 * undefined adds nothing.
 */
export async function completeLink(base: string, { consentVersion, phone, ...request }: LinkRequest) {
  const reply = await authPost(
    base,
    '/auth/link/complete',
    { ...request, surface: 'link', respond: 'json', ...consentField(consentVersion), ...phone },
    { timeoutMs: completionTimeoutMs },
  )
  return reply.ok ? parseAuthenticated(reply.status, reply.body) : reply
}

/** Sets a new password with the token of a sign-in by SMS. */
export async function resetPassword(
  base: string,
  token: string,
  password: string,
): Promise<{ ok: true; token?: string } | AuthFailure> {
  const reply = await authPost(base, '/account/password', { intent: 'reset', password }, { bearer: token })
  if (!reply.ok) return reply
  // An accepted request isn't enough: the body itself must confirm with ok set to true.
  if (reply.body.ok !== true) return badResponse(reply.status, 'no ok')
  const renewed = reply.body.token
  // The token field is there only if the relay sent a new one, so a caller can tell by it whether
  // to replace the token it used.
  return { ok: true, ...(typeof renewed === 'string' && renewed && { token: renewed }) }
}

/** What the connected relay offers for signing in; the default when it doesn't answer. */
export async function fetchSignInOptions(
  ctl: Pick<MultiNodeController, 'httpAuth'>,
): Promise<LoginConfigResult> {
  // Goes past authPost, since the address comes from the controller and a GET has no body to put
  // the language in.
  const reply = await accountRequest(ctl, 'GET', '/auth/login/config', undefined, {
    anonymous: true,
    hints: true,
    timeoutMs: 8000,
  })
  // A failure still gives a whole configuration, with the reason beside it in error.
  return reply.ok ? signInPresentation(reply.body) : { ...defaultSignInConfig, error: reply.error }
}
