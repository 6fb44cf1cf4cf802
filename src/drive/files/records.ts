import { finiteNumber, isRecord, readRows, trimmedText } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

/** What files and folders have in common. */
interface DriveItem {
  id: string
  name: string
  /** Who has brought it into the group. */
  addedBy?: string
  /** "share" was shared into the group, and still lies in its owner's drive. */
  origin?: 'share'
  updatedAt?: number
  /** When the trash removes it for good. */
  purgeAt?: number
}

export interface DriveFile extends DriveItem {
  size: number
  image: boolean
  /** When it came into the group. */
  addedAt?: number
  /** The folder in which it lies, none at the root. */
  folder?: string
}

export interface DriveFolder extends DriveItem {
  /** How much is in it. */
  items?: number
}

export const driveKinds = ['image', 'video', 'doc', 'other', 'group', 'trash'] as const
export type DriveKind = (typeof driveKinds)[number]

/** How much of a drive is used, in bytes. */
export interface DriveQuota {
  used: number
  limit: number
  byKind?: Readonly<Record<DriveKind, number>>
}

export interface DriveGroupQuota {
  used: number
  limit: number
  /** It is an organisation's space; else it counts as the creator's. */
  isOfOrganisation: boolean
  orgName?: string
}

/** One page of what lies somewhere. */
export interface DriveReply {
  files: readonly DriveFile[]
  folders: readonly DriveFolder[]
  hasMore: boolean
  /** The user may change all that is in the group. */
  manage: boolean
  trashCount: number
  quota?: DriveQuota
  groupQuota?: DriveGroupQuota
}

const idOf = (value: unknown) => (typeof value === 'number' ? String(value) : trimmedText(value))
const time = (value: unknown) => finiteNumber(value) || undefined
const amount = (value: unknown) => Math.max(0, finiteNumber(value) ?? 0)

function readItem(row: unknown) {
  if (!isRecord(row)) return undefined
  const [id, name] = [idOf(row.id), givenName(row.name)]
  if (id === undefined || name === undefined) return undefined
  const [addedBy, updatedAt, purgeAt] = [trimmedText(row.addedBy), time(row.updatedAt), time(row.purgeAt)]
  return {
    id,
    name,
    ...(row.origin === 'share' && { origin: 'share' as const }),
    ...(addedBy && { addedBy }),
    ...(updatedAt && { updatedAt }),
    ...(purgeAt && { purgeAt }),
  }
}

export function readDriveFile(row: unknown): DriveFile | undefined {
  const item = readItem(row)
  if (!item || !isRecord(row)) return undefined
  const [addedAt, folder] = [time(row.addedAt), idOf(row.folder)]
  return {
    ...item,
    size: amount(row.size),
    image: row.image === true,
    ...(addedAt && { addedAt }),
    ...(folder && { folder }),
  }
}

function readDriveFolder(row: unknown): DriveFolder | undefined {
  const item = readItem(row)
  if (!item || !isRecord(row)) return undefined
  const items = finiteNumber(row.items)
  return { ...item, ...(items !== undefined && { items }) }
}

/** Nothing unless it tells both how much is used and how much there is. */
export function readDriveQuota(value: unknown): DriveQuota | undefined {
  if (!isRecord(value)) return undefined
  const [used, limit] = [finiteNumber(value.used), finiteNumber(value.limit)]
  if (used === undefined || limit === undefined || limit <= 0) return undefined
  const { byKind } = value
  if (!isRecord(byKind)) return { used, limit }
  const amounts = driveKinds.map((kind) => [kind, amount(byKind[kind])])
  return { used, limit, byKind: Object.fromEntries(amounts) as Record<DriveKind, number> }
}

function readGroupQuota(value: unknown): DriveGroupQuota | undefined {
  if (!isRecord(value)) return undefined
  const orgName = trimmedText(value.orgName)
  return {
    used: amount(value.used),
    limit: amount(value.limit),
    isOfOrganisation: value.kind === 'org',
    ...(orgName && { orgName }),
  }
}

export function readDriveReply(reply: Record<string, unknown>): DriveReply {
  const [quota, groupQuota] = [readDriveQuota(reply.quota), readGroupQuota(reply.quota)]
  return {
    files: readRows(reply.files, readDriveFile),
    folders: readRows(reply.folders, readDriveFolder),
    hasMore: reply.hasMore === true,
    manage: reply.manage === true,
    trashCount: amount(reply.trashCount),
    ...(quota && { quota }),
    ...(groupQuota && { groupQuota }),
  }
}
