import type { ImConversation } from '#shared/im/conversations.ts'
import { isSeq } from '#shared/im/quotes.ts'

/** How far the user has read here, whatever the relay has heard of it. */
export interface PendingReadMark {
  seq: number
  acknowledged?: true
}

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

/** A message that has come, as far as its event tells it. */
interface Arrival {
  seq: number
  /** The user hasn't read it by its coming. */
  isUnread: boolean
  mentioned: boolean
}

/** The conversation as it is with a new message. */
export function withArrival(row: ImConversation, { isUnread, mentioned, seq }: Arrival) {
  const next = { ...row, lastSeq: seq }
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
