import type { AiColleague, ColleagueGroup } from '#people/roster/colleague.ts'
import type { HostPresence } from '#people/roster/hostPresence.ts'
import type { Translate } from '#shared/text/translate.ts'

/** A colleague as the directory shows them. */
export interface DirectoryRow {
  colleague: AiColleague
  /** The computer. */
  place: string
  presence: HostPresence
  /** When somebody last talked to them; 0 when nobody knows. */
  activeAt: number
  line: string
}

export interface DirectorySection {
  key: string
  label: string
  rows: readonly DirectoryRow[]
}

/** Their computer can't be reached, for sure. */
export const isAway = ({ presence }: Pick<DirectoryRow, 'presence'>) =>
  presence === 'offline' || presence === 'host-gone'

/** Pinned ones first, the newest pin on top, then whoever was talked to last. */
export const sortColleagueRows = (rows: readonly DirectoryRow[]) =>
  [...rows].sort(
    (a, b) => (b.colleague.pinnedAt ?? 0) - (a.colleague.pinnedAt ?? 0) || b.activeAt - a.activeAt,
  )

const hereFirst = (rows: readonly DirectoryRow[]) => [
  ...rows.filter((row) => !isAway(row)),
  ...rows.filter(isAway),
]

/** The rows under their heads. A pinned colleague also stands in their group. */
export function directorySections(
  rows: readonly DirectoryRow[],
  groups: readonly ColleagueGroup[],
  tr: Translate,
): DirectorySection[] {
  const sorted = sortColleagueRows(rows)
  const known = new Set(groups.map(({ id }) => id))
  const groupOf = ({ colleague }: DirectoryRow) =>
    known.has(colleague.groupId ?? '') ? colleague.groupId : undefined
  const sections = [
    { key: 'pinned', label: tr('置顶'), rows: sorted.filter(({ colleague }) => colleague.pinnedAt) },
    ...groups.map(({ id, name }) => ({
      key: id,
      label: name,
      rows: sorted.filter((row) => groupOf(row) === id),
    })),
    { key: 'ungrouped', label: tr('未分组'), rows: sorted.filter((row) => !groupOf(row)) },
  ]
  return sections
    .filter((section) => section.rows.length > 0)
    .map((section) => ({ ...section, rows: hereFirst(section.rows) }))
}
