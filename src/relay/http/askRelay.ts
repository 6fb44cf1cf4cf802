import type { HttpAuth } from '../link.ts'
import { imApi } from './imApi.ts'
import { accountRequest, oaRequest } from './requests.ts'

type Fields = Record<string, unknown>

export interface Question {
  body?: object | undefined
  timeoutMs?: number | undefined
  signal?: AbortSignal | undefined
  /** For the account part: an answer from anywhere else is none. */
  redirect?: 'error'
  /** The part of the relay that answers, each with its own form of refusals: the messaging, unless told otherwise. */
  as?: 'account' | 'im' | 'oa'
  /** Texts in place of the relay's, by its code or the status; "network" is for no answer at all. */
  texts?: Readonly<Record<string, string>>
}

export interface Refusal {
  ok?: undefined
  /** For the user, in their language. */
  error: string
  /** Absent when no reply came: then nobody knows whether the relay has acted. */
  status?: number
  code?: string
  /** What the relay's moderation objected to. */
  field?: string
  /** When a code may be sent again. */
  resendAt?: number
  /** All that the relay has said. */
  body?: Fields
}

export type Answer = { ok: Fields; error?: undefined; status?: undefined } | Refusal

/** Asks the relay's HTTP API. It never fails: whatever goes wrong stands in the answer. */
export async function askRelay(
  ctl: { httpAuth(): HttpAuth | null },
  method: string,
  path: string,
  { texts, ...question }: Question = {},
): Promise<Answer> {
  const answer = await answerTo(ctl, method, path, question)
  if (answer.ok || !texts) return answer
  const { code = '', error, status = 'network' } = answer
  return { ...answer, error: texts[code] ?? texts[status] ?? error }
}

async function answerTo(
  ctl: { httpAuth(): HttpAuth | null },
  method: string,
  path: string,
  { as = 'im', body, signal, timeoutMs, redirect }: Question,
): Promise<Answer> {
  if (as === 'im') return imApi(ctl, method, path, body, timeoutMs, signal)
  if (as === 'oa') return oaRequest<Fields>(ctl, method, path, body, { signal, timeoutMs })
  const reply = await accountRequest(ctl, method, path, body, { signal, timeoutMs, redirect })
  if (reply.ok) return { ok: reply.body }
  const { ok: _, ...refusal } = reply
  return refusal
}
