import type { AiColleague } from '#people/roster/colleague.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { type ImConversation, isFileTransferChat } from '#shared/im/conversations.ts'

export interface Partners {
  /** Undefined while nobody knows them yet: their chats are listed then. */
  colleagues: readonly Pick<AiColleague, 'id'>[] | undefined
  /** The user's computers, and their workspaces in the cloud; undefined in the same way. */
  hosts: readonly Pick<HostRow, 'device'>[] | undefined
  clouds: readonly Pick<HostRow, 'device'>[] | undefined
}

const priorityOf = (row: ImConversation) => (isFileTransferChat(row) ? 2 : Number(row.pinned))

/** The conversations without those with an AI that is gone: nobody finds them in the list. */
export function listedChats(
  rows: readonly ImConversation[],
  { clouds, colleagues, hosts }: Partners,
): readonly ImConversation[] {
  const ids = colleagues && new Set(colleagues.map(({ id }) => id))
  // The phone may know of a new workspace before the list of them is read again.
  const devices = new Set([...(hosts ?? []), ...(clouds ?? [])].map(({ device }) => device))
  const isThere = ({ assistantHostId = '', colleagueId = '', kind }: ImConversation) => {
    if (kind === 'colleague-private') return !ids || ids.has(colleagueId)
    const areKnown = (isCloudHostId(assistantHostId) ? clouds : hosts) !== undefined
    return kind !== 'assistant-private' || !areKnown || devices.has(assistantHostId)
  }
  return rows.filter(isThere)
}

/** The conversations as they are listed. */
export function chatEntries(rows: readonly ImConversation[], partners: Partners): readonly ImConversation[] {
  const sorts = ['colleague-private', 'assistant-private']
  return listedChats(rows, partners)
    .map((row) => ({ row, sort: sorts.indexOf(row.kind), priority: priorityOf(row), at: row.last?.at ?? 0 }))
    .sort((a, b) => b.priority - a.priority || b.at - a.at || a.sort - b.sort)
    .map(({ row }) => row)
}
