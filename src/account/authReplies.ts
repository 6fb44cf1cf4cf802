import { tr } from '#i18n/locale.ts'
import { type AccountIdentity, parseAccountIdentity } from '#shared/account/identity.ts'
import { isUncertain } from '#shared/isUncertain.ts'

type Fields = Record<string, unknown>

/** Why a sign-in request came to nothing; `error` is a whole sentence in the user's language. */
export interface AuthFailure {
  ok: false
  code: string
  error: string
  status?: number
  /** When a code may be sent again. */
  resendAt?: number
  body?: Fields
}

export interface AuthenticatedResult {
  kind: 'authenticated'
  token: string
  username: string
  identity?: AccountIdentity
  /** False: the relay keeps no copy of the account's key, so this sign-in needs the password. */
  escrow?: boolean
}

/** One code sent by SMS. */
export interface PhoneChallenge {
  challenge: string
  /** The number as the relay shows it, or empty. */
  maskedPhone: string
  /** Both by the phone's clock, which may be another than the relay's. */
  expiresAt: number
  resendAt: number
  /** How far the message has come, or empty. */
  status: string
  errorCode?: string
}

export const codeValidMs = 10 * 60_000
const resendWaitMs = 60_000

/** One of the texts that end in "{cause}", in the user's language. */
export const withCause = (text: string, cause: string) => tr(text).replace('{cause}', () => tr(cause))

/** Nobody knows whether the relay has done what was asked: the next try must be recognisable. */
export const wasUnanswered = (failure: Pick<AuthFailure, 'status'>) =>
  isUncertain(failure) || failure.status === 200

export const badResponse = (status: number, detail: string): AuthFailure => ({
  ok: false,
  code: 'bad_response',
  error: withCause('服务器的回复看不懂：{cause}', `HTTP ${status} (${detail})`),
  status,
})

export const unknownKind = (status: number, { kind = null }: Fields) =>
  badResponse(status, `kind ${JSON.stringify(kind).slice(0, 40)}`)

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

export function parseAuthenticated(
  status: number,
  body: Fields,
): { ok: true; result: AuthenticatedResult } | AuthFailure {
  if (body.kind !== 'authenticated') return unknownKind(status, body)
  const { token, username, next, escrow } = body
  if (!isText(token) || !isText(username)) {
    if (typeof next !== 'string') return badResponse(status, 'authenticated without token')
    const error = tr(
      '这台服务器的版本较旧，暂时不能在 App 里用手机号完成这一步。请稍后再试，或改用账号密码登录。',
    )
    return { ok: false, code: 'server_outdated', error, status }
  }
  const identity = parseAccountIdentity(body.identity)
  return {
    ok: true,
    result: {
      kind: 'authenticated',
      token,
      username,
      ...(identity && { identity }),
      ...(typeof escrow === 'boolean' && { escrow }),
    },
  }
}

export function parseChallenge(
  status: number,
  body: Fields,
  now = Date.now(),
): { ok: true; challenge: PhoneChallenge } | AuthFailure {
  const { challenge, maskedPhone, resendAt, errorCode } = body
  if (!isText(challenge)) return badResponse(status, 'no challenge')
  const waitMs = typeof resendAt === 'number' ? resendAt - now : resendWaitMs
  return {
    ok: true,
    challenge: {
      challenge,
      maskedPhone: isText(maskedPhone) ? maskedPhone : '',
      expiresAt: now + codeValidMs,
      resendAt: now + (waitMs > 0 ? Math.min(waitMs, resendWaitMs) : resendWaitMs),
      status: isText(body.status) ? body.status : '',
      ...(typeof errorCode === 'string' && { errorCode }),
    },
  }
}
