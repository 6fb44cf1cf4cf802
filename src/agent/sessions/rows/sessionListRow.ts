import { filledText, isNumberBetween, isRecord } from '#shared/records.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'
import { givenName } from '#shared/text/directionMarks.ts'

/** One coding session as the list shows it. */
export interface SessionListRow {
  id: string
  /** Empty while it has none. */
  title: string
  /** The folder that it works in, if any. */
  cwd: string
  /** The computer's own short name of that folder. */
  cwdLabel?: string
  /** The paths of its project folders. */
  folders: readonly string[]
  messageCount: number
  updatedAt: number
  /** Since when it is pinned. */
  pinnedAt?: number
  revision?: number
}

const longestLabel = 500
const longestPath = 8192

const numberOf = (value: unknown) => (isNumberBetween(value, 0, Number.MAX_SAFE_INTEGER) ? value : undefined)
const pathOf = (value: unknown) => (typeof value === 'string' && value.length <= longestPath ? value : '')

/** Nothing for what isn't a session, or belongs to an AI colleague. */
export function readSessionRow(value: unknown): SessionListRow | undefined {
  if (!isRecord(value) || value.colleagueId) return undefined
  const { id, title, cwd, cwdLabel, projectWorkspace, messageCount, updatedAt, pinnedAt, revision } = value
  if (typeof id !== 'string' || !id) return undefined
  const project = isRecord(projectWorkspace) ? projectWorkspace.folders : undefined
  const folders = Array.isArray(project)
    ? project.flatMap((folder) => (isRecord(folder) && pathOf(folder.path)) || [])
    : []
  return {
    id,
    title: cutToUnits(givenName(title) ?? '', longestLabel),
    cwd: pathOf(cwd),
    cwdLabel: filledText(cwdLabel) && cutToUnits(String(cwdLabel), longestLabel),
    folders,
    messageCount: numberOf(messageCount) ?? 0,
    updatedAt: numberOf(updatedAt) ?? 0,
    pinnedAt: numberOf(pinnedAt) || undefined,
    revision: numberOf(revision),
  }
}

/** The folders under which a session is listed. */
export const sessionFolders = ({ cwd, folders }: SessionListRow): readonly string[] =>
  folders.length > 0 ? folders : [cwd.trim()]

/** The row that was pinned last comes first; all others stay in their order. */
export function pinnedFirst(rows: readonly SessionListRow[]): readonly SessionListRow[] {
  const pinned = rows.filter(({ pinnedAt }) => pinnedAt)
  if (pinned.length === 0) return rows
  pinned.sort((a, b) => b.pinnedAt! - a.pinnedAt!)
  return [...pinned, ...rows.filter(({ pinnedAt }) => !pinnedAt)]
}
