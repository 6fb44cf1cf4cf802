import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

export interface CloudListItem {
  id: string
  title: string
  ownerName?: string | undefined
  updatedAt?: number | undefined
  /** How many rows a table has. */
  rows?: number | undefined
  /** What the user may do there, where it isn't their own: "editor", or only read it. */
  level?: string | undefined
  /** The group to which it is attached. */
  conv?: string | undefined
}

/** The tables or the documents that somebody can open, by how they reach them. */
export interface CloudList {
  mine: readonly CloudListItem[]
  sharedOut: readonly CloudListItem[]
  sharedIn: readonly CloudListItem[]
  inGroups: readonly CloudListItem[]
}

export type CloudListName = 'docs' | 'tables'

/** Under which name the relay's reply has those in groups. */
const groupFields = { docs: 'groupDocs', tables: 'groupTables' } as const

function readItem(value: unknown): CloudListItem | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id) return
  const { conv, level, ownerName, rows, title, updatedAt } = value
  return {
    id,
    title: givenName(title) ?? '',
    ownerName: givenName(ownerName),
    updatedAt: finiteNumber(updatedAt),
    rows: finiteNumber(rows),
    level: filledText(level),
    conv: filledText(conv),
  }
}

/** Reads the relay's reply; nothing unless it has any of the lists. */
export function readCloudList(name: CloudListName, reply: unknown): CloudList | undefined {
  if (!isRecord(reply)) return
  const { mine, sharedIn, sharedOut } = reply
  const inGroups = reply[groupFields[name]]
  if (![mine, sharedIn, sharedOut, inGroups].some(Array.isArray)) return
  return {
    mine: readRows(mine, readItem),
    sharedOut: readRows(sharedOut, readItem),
    sharedIn: readRows(sharedIn, readItem),
    inGroups: readRows(inGroups, readItem),
  }
}
