import { tr } from '#i18n/locale.ts'
import { imApi } from '#relay/http/imApi.ts'
import type { HttpAuth } from '#relay/link.ts'

export type Fields = Record<string, unknown>

export interface RequestOptions {
  signal?: AbortSignal
}

/** Asks the relay and gives the payload of its reply; whatever goes wrong is thrown, for the user to read. */
export type WorkbenchRequest = (
  method: 'GET' | 'POST',
  path: string,
  body?: Fields,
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

/** An assistant writes the answer while one waits. */
const assistantPath = '/app/im/workbench-assistant'
const assistantMs = 105_000
const answerMs = 20_000

export const workbenchRequest =
  (ctl: { httpAuth(): HttpAuth | null }): WorkbenchRequest =>
  async (method, path, body, { signal } = {}) => {
    const patience = path === assistantPath ? assistantMs : answerMs
    const reply = await imApi(ctl, method, path, body, patience, signal)
    if (reply.ok) return reply.ok
    throw new WorkbenchError(reply.error || tr('操作失败'), reply.status)
  }

export type Parameters = Record<string, string | number | boolean | undefined>

/** An empty text is sent as such, an absent one isn't. */
export function withQuery(path: string, parameters: Parameters) {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(parameters))
    if (value !== undefined) query.append(name, String(value))
  return `${path}?${query}`
}
