import type { AiColleague } from '#people/roster/colleague.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { type ImConversation, isFileTransferChat } from '#shared/im/conversations.ts'

interface Partners {
  /** Undefined while nobody knows them yet: their chats are listed then. */
  colleagues: readonly Pick<AiColleague, 'id'>[] | undefined
  /** Where the user has an assistant; undefined in the same way. */
  hosts: readonly Pick<HostRow, 'device'>[] | undefined
}

const priorityOf = (row: ImConversation) => (isFileTransferChat(row) ? 2 : Number(row.pinned))

/** The conversations as they are listed. Those with an AI that is gone aren't. */
export function chatEntries(
  rows: readonly ImConversation[],
  { colleagues, hosts }: Partners,
): readonly ImConversation[] {
  const ids = colleagues && new Set(colleagues.map(({ id }) => id))
  const devices = hosts && new Set(hosts.map(({ device }) => device))
  const isThere = ({ assistantHostId = '', colleagueId = '', kind }: ImConversation) => {
    if (kind === 'colleague-private') return !ids || ids.has(colleagueId)
    return kind !== 'assistant-private' || !devices || devices.has(assistantHostId)
  }
  const sorts = ['colleague-private', 'assistant-private']
  return rows
    .filter(isThere)
    .map((row) => ({ row, sort: sorts.indexOf(row.kind), priority: priorityOf(row), at: row.last?.at ?? 0 }))
    .sort((a, b) => b.priority - a.priority || b.at - a.at || a.sort - b.sort)
    .map(({ row }) => row)
}
