import { leanMessage } from './lean.ts'
import type { SessionMessage } from './messages.ts'
import type { Session } from './session.ts'
import { wireHash } from './wireHash.ts'

/** Where a phone stands: the revision it has, the message it holds last, and the hashes of those before it. */
export interface Cursor {
  g: string
  r: number
  n: number
  last: string
  recent: string
}

const hashLength = 11

const isTurn = ({ role }: SessionMessage) => role === 'user'

const sent = (message: SessionMessage, lean: boolean) => ({
  ...(lean ? leanMessage(message) : message),
  wireHash: wireHash(message),
})

/** The messages from one position to another, with what a phone needs to place them. */
export function windowOf({ messages }: Session, from: number, to: number, lean: boolean) {
  return {
    messages: messages.slice(from, to).map((message) => sent(message, lean)),
    msgOffset: from,
    userTurnsBefore: messages.slice(0, from).filter(isTurn).length,
  }
}

export const tailOf = (session: Session, size: number, lean: boolean) =>
  windowOf(session, Math.max(0, session.messages.length - size), session.messages.length, lean)

/** The page that ends where the phone's own messages begin. */
export function pageBefore(session: Session, before: number, limit: number, lean: boolean) {
  const end = Math.min(before, session.messages.length)
  const boundaryMessageId = session.messages[end]?.id
  return {
    ...windowOf(session, Math.max(0, end - limit), end, lean),
    ...(boundaryMessageId && { boundaryMessageId }),
  }
}

/** Only what changed since the phone's cursor, or the tail when they have nothing in common. */
export function changesSince(session: Session, cursor: Cursor | undefined, tail: number, lean: boolean) {
  const { messages, revision, storageGeneration } = session
  const reset = (reason: string) => ({
    ...tailOf(session, tail, lean),
    ...deliberationsOf(session),
    sync: { mode: 'reset', reason },
  })
  if (!cursor) return reset('first')
  const { g, r, n, last, recent } = cursor
  if (g !== storageGeneration) return reset('generation')
  if (r > revision) return reset('revision')
  if (n > messages.length) return reset('truncated')
  if (messages[n - 1]?.id !== last) return reset('diverged')
  if (r === revision) return { sync: { mode: 'unchanged' } }
  if (messages.length - n > tail) return reset('behind')

  const first = n - recent.length / hashLength
  const entries = messages.flatMap((message, at) => {
    const known = at < n ? recent.slice((at - first) * hashLength, (at - first + 1) * hashLength) : ''
    return at < first || known === wireHash(message) ? [] : [{ at, message: sent(message, lean) }]
  })
  const news = session.deliberations.filter((deliberation) => deliberation.revision > r)
  const fusionFrom = news[0]?.stored.createdAt
  return {
    ...(fusionFrom !== undefined && { fusionRuns: news.map(({ stored }) => stored) }),
    sync: { mode: 'delta', base: n, entries, ...(fusionFrom !== undefined && { fusionFrom }) },
  }
}

export const deliberationsOf = ({ deliberations }: Session) =>
  deliberations.length > 0 ? { fusionRuns: deliberations.map(({ stored }) => stored) } : {}
