import { tr } from '#i18n/locale.ts'
import { isRecord } from '#shared/records.ts'
import type { AuthFailure } from '../authReplies.ts'
import { authPost } from '../authRequests.ts'

/** Why a step with Apple or Google failed; `message` is a whole sentence in the user's language. */
export interface ProviderAuthError {
  kind: 'error'
  code: string
  message: string
  status?: number
  /** The same step may be tried again at once. */
  retry?: true
}

const usedAuthorization = 'apple_code_invalid'

export function providerError({ code, error, status }: Omit<AuthFailure, 'ok'>): ProviderAuthError {
  const retry = code === usedAuthorization
  const message = retry ? tr('这次 Apple 授权已经用过或过期了，请再点一次「通过 Apple 登录」。') : error
  return { kind: 'error', code, message, ...(status && { status }), ...(retry && { retry }) }
}

/** Posts for a step with Apple, in the user's name when a bearer token is given. */
export async function providerAuthPost(
  base: string,
  path: string,
  body: Record<string, unknown>,
  options: { lang?: string; bearer?: string } = {},
) {
  const reply = await authPost(base, path, body, options)
  return reply.ok ? reply : { ok: false as const, failure: providerError(reply) }
}

/** Code and text of what a native plug-in threw. */
export function thrown(error: unknown): { code: string; cause: string } {
  const { code, message } = isRecord(error) ? error : {}
  return {
    code: typeof code === 'string' ? code : '',
    cause: typeof message === 'string' && message ? message : String(error),
  }
}
