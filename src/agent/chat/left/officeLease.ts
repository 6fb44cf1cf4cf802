import { type AiColleague, normalizeColleague } from '#people/roster/colleague.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { filledText, isRecord } from '#shared/records.ts'

/** Where the conversation with the office's assistant is: on whichever computer holds its lease. */
export interface OfficeLease {
  colleague: AiColleague
  isReady: boolean
  /** The holder; nothing while no computer has taken it over. */
  host?: string
}

const path = '/app/colleagues/oa/session?metadata=1'
const timeoutMs = 15_000

export const askForOfficeLease = (signIn: Pick<Asker, 'ask'>, signal?: AbortSignal) =>
  signIn.ask('GET', path, { as: 'account', timeoutMs, signal })

export function readOfficeLease(reply: unknown): OfficeLease | undefined {
  if (!isRecord(reply) || typeof reply.ready !== 'boolean') return
  const colleague = normalizeColleague(reply.colleague)
  if (!colleague.id || !colleague.sessionId || colleague.kind !== 'oa') return
  const { epoch, hostId } = isRecord(reply.lease) ? reply.lease : {}
  const host = Number.isSafeInteger(epoch) ? filledText(hostId) : undefined
  if (reply.ready && !host) return
  return { colleague, isReady: reply.ready, ...(host && { host }) }
}
