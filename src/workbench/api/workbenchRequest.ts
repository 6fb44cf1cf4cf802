import { tr } from '#i18n/locale.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'

export type Fields = Record<string, unknown>

export interface RequestOptions {
  signal?: AbortSignal
}

/** Asks the relay and gives the payload of its reply; whatever goes wrong is thrown, for the user to read. */
export type WorkbenchRequest = (
  method: 'GET' | 'POST',
  path: string,
  body?: object,
  options?: RequestOptions,
) => Promise<Fields>

export class WorkbenchError extends Error {
  constructor(
    message: string,
    /** Absent when no reply came. */
    readonly status?: number,
  ) {
    super(message)
  }
}

const goneStatuses = [403, 404, 410]

/** Whether the relay has said that there is nothing any more, or not for this user; other failures pass. */
export const isGone = (error: unknown) =>
  error instanceof WorkbenchError && goneStatuses.includes(error.status ?? 0)

/** An assistant writes the answer while one waits. */
const assistantPath = '/app/im/workbench-assistant'
const assistantMs = 105_000
const answerMs = 20_000

export const workbenchRequest =
  ({ ask }: Pick<SignedIn, 'ask'>): WorkbenchRequest =>
  async (method, path, body, { signal } = {}) => {
    const timeoutMs = path === assistantPath ? assistantMs : answerMs
    const answer = await ask(method, path, { body, signal, timeoutMs })
    if (!answer) throw new WorkbenchError(tr('请先登录'))
    if (answer.ok) return answer.ok
    throw new WorkbenchError(answer.error || tr('操作失败'), answer.status)
  }

export type Parameters = Record<string, string | number | boolean | undefined>

/** An empty text is sent as such, an absent one isn't. */
export function withQuery(path: string, parameters: Parameters) {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(parameters))
    if (value !== undefined) query.append(name, String(value))
  return `${path}?${query}`
}
