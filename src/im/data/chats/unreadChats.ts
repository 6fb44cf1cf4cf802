import { isRecord } from '#shared/records.ts'

/** What the counts and notifications need of a conversation. */
export interface UnreadRow {
  id: string
  /** How a notification names it. */
  label: string
  unread: number
  /** The user marked it unread. */
  unreadMark: boolean
  muted: boolean
  /** Someone mentioned the user. */
  atMe: boolean
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const count = (value: unknown) => (typeof value === 'number' && value > 0 ? value : 0)

function labelOf({ kind, system, title, peer }: Record<string, unknown>) {
  if (system === 'file-transfer') return '文件传输助手'
  if (kind === 'group') return text(title) || '群聊'
  return kind === 'colleague-private' || kind === 'assistant-private' ? text(title) : text(peer)
}

/** The conversations of the relay's list, or undefined for any other reply. */
export function readUnreadRows(reply: unknown): UnreadRow[] | undefined {
  if (!isRecord(reply) || !Array.isArray(reply.conversations)) return undefined
  return reply.conversations.flatMap((row: unknown) =>
    isRecord(row) && typeof row.id === 'string'
      ? [
          {
            id: row.id,
            label: labelOf(row),
            unread: count(row.unread),
            unreadMark: row.unreadMark === true,
            muted: Boolean(row.muted),
            atMe: Boolean(row.atMe),
          },
        ]
      : [],
  )
}

/** Muted conversations don't count; one that is only marked unread counts 1. */
export const totalUnread = (rows: readonly UnreadRow[]) =>
  rows.reduce((sum, { muted, unread, unreadMark }) => sum + (muted ? 0 : unread || Number(unreadMark)), 0)

export interface FriendRequest {
  username: string
  at: number
}

/** Who asks to become a friend, or undefined for a reply that doesn't tell. */
export function readFriendRequests(reply: unknown): FriendRequest[] | undefined {
  if (!isRecord(reply) || !Array.isArray(reply.friends) || !Array.isArray(reply.incoming)) return undefined
  return reply.incoming.flatMap((row: unknown) =>
    isRecord(row) && typeof row.username === 'string' && row.username
      ? [{ username: row.username, at: count(row.at) }]
      : [],
  )
}

/** News of the moments that the user hasn't seen. */
export const readMomentsNews = (reply: unknown) =>
  isRecord(reply) ? count(reply.notices) + count(reply.unseen) : undefined

/** The accounts that the user blocked. */
export const readBlocked = (reply: unknown) =>
  isRecord(reply) && Array.isArray(reply.blocks)
    ? reply.blocks.flatMap((row: unknown) =>
        isRecord(row) && typeof row.username === 'string' ? [row.username] : [],
      )
    : undefined
