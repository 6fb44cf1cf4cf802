/*
 * Sends one JSON request to the relay's messaging API and turns whatever happens into a result
 * instead of an exception. The request runs under a time limit and the caller's abort signal. A
 * reply that has arrived is sorted by readReply, which puts the special refusals before the
 * general one; errors on the way get a text and no status.
 */
import { systemClock } from '#platform/clock.ts'
import { moderationErrorText, moderationFieldOf } from '#shared/account/moderation.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { errorMessage } from '../errors.ts'
import type { HttpAuth } from '../link.ts'
import { reportIdentityRequired } from './identityRequired.ts'
import { isForeignPage } from './isForeignPage.ts'
import { requestLanguage } from './requestLanguage.ts'
import { isTimeout, timedRequest } from './timedRequest.ts'

interface ImApiFailure {
  ok?: undefined
  /** For the user, in their language. */
  error: string
  /** Absent when no reply came: then nobody knows whether the relay has acted. */
  status?: number
  /**
   * Left out for refusals that have a text of their own: the phone number, the expired file, the
   * moderation.
   */
  code?: string
  /** What the relay's moderation objected to. */
  field?: string
}

type ImApiResult = { ok: Record<string, unknown>; error?: undefined } | ImApiFailure

/** Asks the relay's messaging API. It never fails: whatever goes wrong stands in the result. */
export async function imApi(
  ctl: { httpAuth(): HttpAuth | null },
  method: string,
  path: string,
  body?: unknown,
  timeoutMs = 20_000,
  abortSignal?: AbortSignal,
): Promise<ImApiResult> {
  const { tr } = requestLanguage()
  // Read once, so that address and token belong to the same sign-in.
  const auth = ctl.httpAuth()
  if (!auth) return { error: tr('请先登录') }
  if (abortSignal?.aborted) return { error: tr('已取消') }
  try {
    const ask = async (signal: AbortSignal) => {
      const reply = await fetch(auth.base + path, {
        method,
        headers: {
          authorization: `Bearer ${auth.token}`,
          ...(body !== undefined && { 'content-type': 'application/json' }),
        },
        ...(body !== undefined && { body: JSON.stringify(body) }),
        signal,
      })
      // Reading the body is part of the timed work, so a reply that stalls halfway also runs into
      // the limit.
      const text = await reply.text()
      if (reply.ok && isForeignPage(text))
        return { error: `${tr('网络错误')}: HTTP ${reply.status} (not JSON)` }
      // Anything but a JSON object counts as an empty record: "OK" with 200 is a success, "<html>"
      // with 502 becomes "HTTP 502".
      const json = parseJson(text)
      return readReply(reply, isRecord(json) ? json : {})
    }
    return await timedRequest(systemClock, timeoutMs, ask, abortSignal)
  } catch (error) {
    // Asked first, because a cancelled request also ends up here as an error and would read as a
    // network failure.
    if (abortSignal?.aborted) return { error: tr('已取消') }
    return { error: `${tr('网络错误')}: ${isTimeout(error) ? tr('请求超时') : errorMessage(error)}` }
  }
}

function readReply({ ok, status }: Response, body: Record<string, unknown>): ImApiResult {
  const { tr } = requestLanguage()
  if (ok) return { ok: body }
  // Besides recognising the demand for a phone number, this tells the rest of the app about it.
  const required = reportIdentityRequired(status, body, 'im')
  if (required) return { error: required.message, status }
  if (body.code === 'FILE_EXPIRED') return { error: tr('文件已过期'), status }
  const refused = moderationErrorText(body)
  const field = moderationFieldOf(body)
  if (refused) return { error: tr(refused), status, ...(field && { field }) }
  return {
    error: typeof body.error === 'string' ? body.error : `HTTP ${status}`,
    status,
    ...(typeof body.code === 'string' && { code: body.code }),
  }
}
