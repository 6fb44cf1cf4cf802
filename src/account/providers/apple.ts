/*
 * Signs in with Apple, adds an Apple ID to an account or removes it, and runs sign-in pages in a
 * session of the system's browser. Signing in and linking share a path: a nonce comes from the
 * relay, the native sheet authorizes it, and the tokens are posted together with that nonce. Both
 * hold the `running` flag all the way, so a second one is refused instead of queued; unlinking and
 * web pages don't take it. Failed replies and what the plug-in throws come back as results of kind
 * 'error'.
 */
import { tr } from '#i18n/locale.ts'
import { appleSignInPlugin } from '#platform/plugins/appleSignIn.ts'
import { type AccountIdentity, parseAccountIdentity } from '#shared/account/identity.ts'
import {
  type AuthenticatedResult,
  badResponse,
  parseAuthenticated,
  unknownKind,
  withCause,
} from '../authReplies.ts'
import { consentField } from '../authRequests.ts'
import { type ProviderAuthError, providerAuthPost, providerError, thrown } from './providerErrors.ts'

type AppleSignInResult =
  | AuthenticatedResult
  | { kind: 'link-required'; ticket: string; expiresAt: number; needsPhone: boolean }
  | { kind: 'cancelled' }
  | ProviderAuthError

type AppleLinkResult =
  { kind: 'linked'; identity?: AccountIdentity } | { kind: 'cancelled' } | ProviderAuthError

const busyText = '上一次登录还没结束，请稍候再试。'
const unfinishedText = '通过 Apple 登录没有完成：{cause}'

const nativeTexts = new Map([
  ['apple_signin_unavailable', '这台 iPhone 暂时用不了通过 Apple 登录。请在「设置」里登录 Apple ID 后再试。'],
  ['UNIMPLEMENTED', '这个版本的 App 还不支持通过 Apple 登录，请更新到最新版。'],
  ['apple_signin_busy', busyText],
])

const busyError = (): ProviderAuthError => ({
  kind: 'error',
  code: 'apple_signin_busy',
  message: tr(busyText),
})

/**
 * True from before the nonce is asked for until the relay's last answer, not just while the sheet
 * is open.
 */
let running = false

/** Apple shows one sheet at a time. */
async function runAppleExclusive<Result>(step: () => Promise<Result>): Promise<Result | ProviderAuthError> {
  // No await stands between this check and setting the flag, so two calls in a row can't both get
  // through.
  if (running) return busyError()
  running = true
  try {
    // The await is needed: with a bare `return step()` the `finally` would clear the flag while
    // the step is still under way.
    return await step()
  } finally {
    running = false
  }
}

/**
 * A code listed in `nativeTexts` gets its own sentence, any other the general one with the cause.
 * An `Error('1001')` without a code becomes 'apple_signin_failed' with a text that ends in 1001.
 */
function mapAppleNativeError(error: unknown): ProviderAuthError {
  const { code, cause } = thrown(error)
  const text = nativeTexts.get(code)
  return {
    kind: 'error',
    code: code || 'apple_signin_failed',
    message: text ? tr(text) : withCause(unfinishedText, cause),
  }
}

/** Lets the user approve in the system's sheet, for a nonce of the relay. */
async function authorizeWithApple(base: string, lang: string) {
  const reply = await providerAuthPost(base, '/auth/apple/nonce', {}, { lang })
  if (!reply.ok) return reply.failure
  const { nonce } = reply.body
  // A reply that is ok may still lack a usable nonce, and without one the sheet isn't opened.
  if (typeof nonce !== 'string' || !nonce) return providerError(badResponse(reply.status, 'no nonce'))
  try {
    const plugin = appleSignInPlugin()
    // A missing plug-in is thrown with the code of an unsupported call, so the catch below gives
    // it the text about updating the app.
    if (!plugin) throw Object.assign(new Error('no plug-in'), { code: 'UNIMPLEMENTED' })
    const { state, identityToken, authorizationCode } = await plugin.authorize({ nonce })
    if (state === 'cancelled') return { kind: 'cancelled' as const }
    // Both tokens must be there. An 'authorized' without one of them, like any unknown state,
    // falls through to the invalid response after the try.
    if (state === 'authorized' && identityToken && authorizationCode) {
      return { kind: 'authorized' as const, proof: { identityToken, authorizationCode, nonce } }
    }
  } catch (error) {
    return mapAppleNativeError(error)
  }
  const message = withCause(unfinishedText, 'invalid native result')
  return { kind: 'error' as const, code: 'apple_signin_invalid_response', message }
}

export const signInWithApple = (
  base: string,
  { consentVersion, lang }: { consentVersion?: string; lang: string },
): Promise<AppleSignInResult> =>
  runAppleExclusive(async (): Promise<AppleSignInResult> => {
    const authorized = await authorizeWithApple(base, lang)
    // A cancel or an error already has the shape of a sign-in result, so it is passed on and
    // nothing is posted.
    if (authorized.kind !== 'authorized') return authorized
    const body = { ...authorized.proof, surface: 'apple', ...consentField(consentVersion) }
    const reply = await providerAuthPost(base, '/auth/apple/native', body, { lang })
    return reply.ok ? readSignIn(reply.status, reply.body) : reply.failure
  })

function readSignIn(status: number, body: Record<string, unknown>): AppleSignInResult {
  if (body.kind === 'authenticated') {
    // Only sign-ins by phone go on at `next`.
    const parsed = parseAuthenticated(status, { ...body, next: undefined })
    return parsed.ok ? parsed.result : providerError(parsed)
  }
  const { kind, ticket, expiresAt, needsPhone } = body
  if (kind !== 'link-required') return providerError(unknownKind(status, body))
  // The ticket is the one field a 'link-required' can't do without; the two after it have
  // fallbacks.
  if (typeof ticket !== 'string' || !ticket)
    return providerError(badResponse(status, 'link-required without ticket'))
  // An expiry that isn't a number becomes 0, and `needsPhone` holds only for a real `true`, so the
  // string 'true' counts as false.
  const expiry = typeof expiresAt === 'number' ? expiresAt : 0
  return { kind, ticket, expiresAt: expiry, needsPhone: needsPhone === true }
}

/** Lets an Apple ID open the account of that token from now on. */
export const linkApple = (base: string, bearer: string, lang: string): Promise<AppleLinkResult> =>
  runAppleExclusive(async (): Promise<AppleLinkResult> => {
    const authorized = await authorizeWithApple(base, lang)
    if (authorized.kind !== 'authorized') return authorized
    const reply = await providerAuthPost(base, '/account/apple/link', authorized.proof, { lang, bearer })
    if (!reply.ok) return reply.failure
    if (reply.body.ok !== true) return providerError(badResponse(reply.status, 'link without ok'))
    const identity = parseAccountIdentity(reply.body.identity)
    // Without an identity the key is left out and the link still counts as made; `bindApple` then
    // keeps the identity it has.
    return { kind: 'linked', ...(identity && { identity }) }
  })

export async function unlinkApple(
  base: string,
  bearer: string,
  lang?: string,
): Promise<{ kind: 'unlinked' } | ProviderAuthError> {
  const reply = await providerAuthPost(base, '/account/apple/unlink', {}, { lang, bearer })
  if (!reply.ok) return reply.failure
  return reply.body.ok === true
    ? { kind: 'unlinked' }
    : providerError(badResponse(reply.status, 'unlink without ok'))
}

/** Runs a sign-in page in a session of the system's browser until it links back. */
export async function appleWebAuth(
  url: string,
  callbackScheme: string,
): Promise<{ kind: 'completed'; url: string } | { kind: 'cancelled' } | ProviderAuthError> {
  // These two stand when the plug-in answers neither 'cancelled' nor 'completed' with a url. A
  // thrown error replaces the cause, and the code only if it brings one.
  let cause = 'invalid native result'
  let code = 'web_auth_failed'
  try {
    const plugin = appleSignInPlugin()
    if (!plugin) throw Object.assign(new Error('no plug-in'), { code: 'UNIMPLEMENTED' })
    const result = await plugin.webAuth({ url, callbackScheme, ephemeral: true })
    if (result.state === 'cancelled') return { kind: 'cancelled' }
    if (result.state === 'completed' && result.url) return { kind: 'completed', url: result.url }
  } catch (error) {
    const problem = thrown(error)
    if (problem.code === 'apple_signin_busy') return busyError()
    cause = problem.cause
    code = problem.code || code
  }
  return { kind: 'error', code, message: withCause('登录页面没有打开：{cause}', cause) }
}
