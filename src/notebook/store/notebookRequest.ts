import { askRelay } from '#relay/http/askRelay.ts'
import type { HttpAuth } from '#relay/link.ts'
import { isUncertain } from '#shared/isUncertain.ts'

/** Asks the notebook's part of the relay; it fails with a text for the user. */
export type NotebookRequest = (
  method: 'GET' | 'POST',
  path: string,
  body?: object,
  signal?: AbortSignal,
) => Promise<Record<string, unknown>>

/** Leaves time for the next try before anybody gives up. */
const timeoutMs = 15_000

export const revisionConflict = 'revision_conflict'

export class NotebookFailure extends Error {
  constructor(
    message: string,
    /** Absent when no answer came. */
    readonly status?: number,
  ) {
    super(message)
  }
}

export const isSilence = (failure: unknown) =>
  failure instanceof NotebookFailure && failure.status === undefined

/** The next try may go better: no answer came, or only word of some trouble behind the relay. */
export const isPassing = (failure: unknown) => failure instanceof NotebookFailure && isUncertain(failure)

/** The relay has read the request and won't take it, however often it comes; other refusals say nothing about it. */
export function isFinal(failure: unknown) {
  const { status = 0 } = failure instanceof NotebookFailure ? failure : {}
  return status >= 400 && status < 500 && ![401, 408, 425, 429, 451].includes(status)
}

/** A conflict is an answer, not a failure. */
export async function notebookRequest(
  auth: HttpAuth | null,
  method: 'GET' | 'POST',
  path: string,
  body?: object,
  signal?: AbortSignal,
): Promise<Record<string, unknown>> {
  const question = { as: 'account', body, signal, timeoutMs } as const
  const answer = await askRelay({ httpAuth: () => auth }, method, path, question)
  if (answer.ok) return answer.ok
  if (answer.status === 409 && answer.body?.error === revisionConflict) return answer.body
  throw new NotebookFailure(answer.error, answer.status)
}
