import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { reportIdentityRequired } from '#relay/http/identityRequired.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { isTimeout, timedRequest } from '#relay/http/timedRequest.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord } from '#shared/records.ts'

/** The relay refused, or didn't answer: then the status is 0. */
export class ChatApiError extends Error {
  override readonly name = 'ChatApiError'

  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

export type ChatSignIn = Pick<SignedIn, 'ctl' | 'isCurrent'>

interface Options {
  method?: 'DELETE' | 'GET' | 'PATCH' | 'POST'
  body?: object | undefined
  timeoutMs?: number | undefined
}

/** Asks the relay's chat: its answers are any JSON or none at all, and a failure is a `ChatApiError`. */
export async function hostedChatRequest(
  signIn: ChatSignIn,
  path: string,
  options: Options = {},
): Promise<unknown> {
  const { method = 'GET', body, timeoutMs = 20_000 } = options
  const { base, token } = authOf(signIn)
  const headers = { authorization: `Bearer ${token}`, ...(body && { 'content-type': 'application/json' }) }
  const ask = async (signal: AbortSignal) => {
    const request = { method, headers, signal, ...(body && { body: JSON.stringify(body) }) }
    const reply = await fetch(base + path, request)
    const json = parseJson(await reply.text())
    if (!reply.ok) throw refusal(reply.status, json)
    return json
  }
  const answer = await timedRequest(systemClock, timeoutMs, ask).catch((error: unknown) => {
    if (hasStatus(error, 401) && isRenewed(signIn, token)) return hostedChatRequest(signIn, path, options)
    if (error instanceof ChatApiError) throw error
    throw new ChatApiError(0, isTimeout(error) ? tr('请求超时') : errorMessage(error))
  })
  if (!signIn.isCurrent()) throw new ChatApiError(0, tr('已取消'))
  return answer
}

/** The relay and the token of this moment. Nothing is asked, and nothing comes back, once somebody has signed out. */
export function authOf({ ctl, isCurrent }: ChatSignIn) {
  const auth = isCurrent() ? ctl.httpAuth() : null
  if (auth) return auth
  throw new ChatApiError(401, tr('请先登录中继账号'))
}

/** The token has changed since: what was refused with the old one can be asked again. */
export function isRenewed({ ctl, isCurrent }: ChatSignIn, token: string) {
  const now = isCurrent() ? ctl.httpAuth()?.token : undefined
  return now !== undefined && now !== token
}

function refusal(status: number, body: unknown) {
  const required = reportIdentityRequired(status, body, 'chat')
  const { error, message } = isRecord(body) ? body : {}
  const said = filledText(error) ?? filledText(isRecord(error) && error.message) ?? filledText(message)
  return new ChatApiError(status, required?.message ?? said ?? `HTTP ${status}`)
}

/** Nobody knows whether the relay has done what was asked. */
export const mayBeDone = (error: unknown) =>
  error instanceof ChatApiError && (error.status === 0 || isUncertain(error))

export const hasStatus = (error: unknown, ...statuses: number[]) =>
  error instanceof ChatApiError && statuses.includes(error.status)

/** What went wrong, for the user. */
export function chatApiErrorText(error: unknown): string {
  if (hasStatus(error, 401)) return tr('登录已过期,请重新登录')
  if (hasStatus(error, 402)) return tr('积分不足,请充值后再试')
  return hasStatus(error, 0) ? tr('网络异常：') + errorMessage(error) : errorMessage(error)
}
