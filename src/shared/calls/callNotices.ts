import { isRecord } from '../records.ts'

/** The longest result that is read to a caller. */
export const callAnnounceMaxChars = 20_000

const idListLimit = 4096
const cappedIds = 32

/** A computer reports that a task of a call ended. */
export interface CallAnnounce {
  type: 'call-announce'
  sessionId: string
  /** Identifies the announcement, so that it is read out once. */
  key: string
  text: string
  outcome: 'done' | 'failed'
  callIds?: string[]
  /** Tasks that went back into the queue. */
  requeued?: string[]
}

/** A computer reports that the results of some call tasks were read. */
export interface CallRead {
  type: 'call-read'
  sessionId: string
  callIds: string[]
  own?: true
  requeued?: string[]
}

const isTextUpTo = (value: unknown, limit: number): value is string =>
  typeof value === 'string' && value.length >= 1 && value.length <= limit

const isCallId = (value: unknown): value is string => isTextUpTo(value, 512)

const isIdList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.length <= idListLimit && value.every(isCallId)

const isOptionalIdList = (value: unknown) => value === undefined || isIdList(value)

export const isCallAnnounce = (value: unknown): value is CallAnnounce =>
  isRecord(value) &&
  value.type === 'call-announce' &&
  isTextUpTo(value.sessionId, 256) &&
  isTextUpTo(value.key, 512) &&
  isTextUpTo(value.text, callAnnounceMaxChars) &&
  (value.outcome === 'done' || value.outcome === 'failed') &&
  isOptionalIdList(value.callIds) &&
  isOptionalIdList(value.requeued)

export const isCallRead = (value: unknown): value is CallRead =>
  isRecord(value) &&
  value.type === 'call-read' &&
  isTextUpTo(value.sessionId, 256) &&
  isIdList(value.callIds) &&
  (value.own === undefined || value.own === true) &&
  isOptionalIdList(value.requeued) &&
  value.callIds.length + ((value.requeued as string[] | undefined)?.length ?? 0) > 0

/** The message that passes a read on to the call server. */
export const hostCallReadReply = ({ sessionId, callIds, own, requeued }: CallRead) => ({
  t: 'hostCallRead' as const,
  sessionId,
  callIds: [...callIds],
  ...(own && { own }),
  ...(requeued?.length && { requeued: [...requeued] }),
})

/** Keeps the first 32 distinct ids and counts the others. */
export function capCallIds(ids: unknown) {
  const distinct = [...new Set(Array.isArray(ids) ? ids.filter(isCallId) : [])]
  return { ids: distinct.slice(0, cappedIds), dropped: Math.max(0, distinct.length - cappedIds) }
}
