import { parseJson } from '#shared/json.ts'
import { isCount, isRecord } from '#shared/records.ts'
import type { MailboxInfo, MailMessageSummary, MailOutboxEntry } from '../mailRecords.ts'

/** Microsoft's messages have long ids; the app knows each by a number in its folder, as with any other mailbox. */
export interface GraphRow extends MailMessageSummary {
  graphId: string
}

export interface GraphFolder {
  folder: MailboxInfo
  /** Newest first. */
  rows: GraphRow[]
  nextUid: number
}

/** What the phone knows of an account's mail. */
export interface GraphMailIndex {
  v: 1
  accountId: string
  folders: Record<string, GraphFolder>
  /** Newest first. */
  outbox: MailOutboxEntry[]
}

export const rowsAtMost = 5000
export const outboxAtMost = 50
const foldersAtMost = 12
const textMaxLength = 33_554_432

export const emptyGraphIndex = (accountId: string): GraphMailIndex => ({
  v: 1,
  accountId,
  folders: {},
  outbox: [],
})

const isPositive = (value: unknown) => isCount(value) && value > 0

const isRow = (row: unknown) =>
  isRecord(row) &&
  typeof row.graphId === 'string' &&
  row.graphId !== '' &&
  isPositive(row.uid) &&
  isPositive(row.uidValidity)

const isFolder = (value: unknown) =>
  isRecord(value) &&
  isRecord(value.folder) &&
  isPositive(value.folder.uidValidity) &&
  isPositive(value.nextUid) &&
  Array.isArray(value.rows) &&
  value.rows.length <= rowsAtMost &&
  value.rows.every(isRow)

/** What a file says; nothing when it can't be used, for then the mail is simply fetched anew. */
export function readGraphIndex(text: string, accountId: string): GraphMailIndex | undefined {
  const index = text.length <= textMaxLength ? parseJson(text) : undefined
  if (!isRecord(index) || index.v !== 1 || index.accountId !== accountId) return undefined
  const { folders, outbox } = index
  if (!isRecord(folders) || !Array.isArray(outbox) || outbox.length > outboxAtMost) return undefined
  const all = Object.values(folders)
  if (all.length > foldersAtMost || !all.every(isFolder)) return undefined
  // What was being sent when the app ended may have arrived.
  for (const entry of outbox) if (entry.state === 'sending') entry.state = 'unknown'
  return index as unknown as GraphMailIndex
}
