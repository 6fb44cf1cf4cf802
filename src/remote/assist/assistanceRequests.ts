import { guardedJsonRequest } from '#relay/http/guardedJsonRequest.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import { isRecord } from '#shared/records.ts'
import { type AssistanceDirection, validateAssistanceSession } from './assistanceRecord.ts'

export const remoteAssistancePath = '/app/remote-assistance'

/** What can be done about a session besides reading it. */
export type AssistanceStep = 'accept' | 'decline' | 'cancel' | 'end'

/** Asks the relay about assistance between friends; each request fails with a text for the user. */
export function assistanceRequests(ctl: LateController) {
  const ask = async (method: 'GET' | 'POST', path: string, body?: object, id?: string) => {
    const { session } = await guardedJsonRequest(ctl, method, remoteAssistancePath + path, body)
    return validateAssistanceSession(session, id)
  }
  const pathOf = (id: string) => `/${encodeURIComponent(id)}`
  const read = (id: string) => ask('GET', pathOf(id), undefined, id)
  return {
    /** `hostDevice` is the user's computer that an invitation shares. */
    create: (to: string, direction: AssistanceDirection, hostDevice?: string) =>
      ask('POST', '', { to, direction, ...(hostDevice && { hostDevice }) }),
    join: (code: string) => ask('POST', '/join', { code: code.trim() }),
    read,
    /** Reads a session; nothing when the relay doesn't have it any more. */
    find: (id: string) =>
      read(id).catch((error: unknown) => {
        if (isRecord(error) && error.status === 404) return undefined
        throw error
      }),
    /** `hostDevice` is the computer that the owner shares by accepting. */
    take: (id: string, step: AssistanceStep, hostDevice?: string) =>
      ask('POST', `${pathOf(id)}/${step}`, hostDevice ? { hostDevice } : undefined, id),
  }
}

export type AssistanceRequests = ReturnType<typeof assistanceRequests>
