import { sameAccount } from '#shared/account/names.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { isSeq } from '#shared/im/quotes.ts'

/** How far the user has read here, whatever the relay has heard of it. */
export interface PendingReadMark {
  seq: number
  acknowledged?: true
}

const answeringMs = 5000

type Counted = Pick<ImConversation, 'muted' | 'unread' | 'unreadMark'>

/** Muted conversations don't count; one that is only marked unread counts 1. */
const countedUnread = ({ muted, unread, unreadMark }: Counted) => (muted ? 0 : unread || Number(unreadMark))

export const totalUnread = (rows: readonly Counted[]) =>
  rows.reduce((sum, row) => sum + countedUnread(row), 0)

/** Where reading goes on. */
export function firstUnreadSeqOf({ firstUnreadSeq, lastSeq, unread }: ImConversation): number | undefined {
  if (!unread || !lastSeq) return undefined
  if (isSeq(firstUnreadSeq) && firstUnreadSeq <= lastSeq) return firstUnreadSeq
  return Math.max(1, lastSeq - unread + 1)
}

/** The conversation as it is once everything up to a place was read. */
export function clearConversationUnread(
  row: ImConversation,
  seq = Number.POSITIVE_INFINITY,
  keepsMark = false,
) {
  const { atMe, lastSeq, unread, unreadMark } = row
  const losesMark = unreadMark && !keepsMark
  if (lastSeq > seq || !(unread || atMe || losesMark)) return row
  return { ...row, unread: 0, atMe: false, unreadMark: unreadMark && keepsMark }
}

/** The conversation with how far the other one has read, which is never taken back. */
export const withReading = (row: ImConversation, seq: number) =>
  seq > row.peerReadSeq ? { ...row, peerReadSeq: seq } : row

/** How far somebody has read who answers: it takes a few seconds to read a message, and to write one. */
export function readBeforeAnswer(rows: readonly ImMessage[], me: string) {
  const answer = rows.findLast(({ agent, sender, seq, type }) => {
    return seq > 0 && !agent && type !== 'system' && !sameAccount(sender, me)
  })
  const isOlder = ({ at, seq }: ImMessage) => seq > 0 && answer !== undefined && at <= answer.at - answeringMs
  return rows.findLast(isOlder)?.seq ?? 0
}

/** A message that has come, as far as its event tells it. */
interface Arrival {
  seq: number
  isOwn: boolean
  /** The user hasn't read it by its coming. */
  isUnread: boolean
  mentioned: boolean
}

/** The conversation as it is with a new message. Whoever writes has read what was there. */
export function withArrival(row: ImConversation, { isOwn, isUnread, mentioned, seq }: Arrival) {
  const next = { ...row, lastSeq: seq }
  if (isOwn) return { ...next, unread: 0, atMe: false }
  if (!isUnread) return next
  const { atMe, unread } = row
  return { ...next, unread: unread + 1, atMe: atMe || mentioned, ...(!unread && { firstUnreadSeq: seq }) }
}

/**
 * The relay's list with what was read here since. A mark that was set after the relay had heard of it stays; `before` is
 * what it had heard when the list was asked for.
 */
export function applyPendingReads(
  rows: readonly ImConversation[],
  marks: ReadonlyMap<string, PendingReadMark>,
  before: ReadonlyMap<string, PendingReadMark>,
) {
  if (marks.size === 0) return rows
  return rows.map((row) => {
    const mark = marks.get(row.id)
    return mark
      ? clearConversationUnread(row, mark.seq, mark.acknowledged && mark === before.get(row.id))
      : row
  })
}
