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

/** What their place in the list hangs on. */
export interface Standing {
  activeAt: number
  isAway: boolean
}

type StandingOf = (row: DirectoryRow) => Standing

export interface DirectorySection {
  key: string
  label: string
  rows: readonly DirectoryRow[]
}

/** Their computer can't be reached, for sure. */
export const isAway = ({ presence }: Pick<DirectoryRow, 'presence'>) =>
  presence === 'offline' || presence === 'host-gone'

/** Pinned ones first, the newest pin on top, then whoever was talked to last. */
const sortColleagueRows = (rows: readonly DirectoryRow[], standingOf: StandingOf) =>
  [...rows].sort(
    (a, b) =>
      (b.colleague.pinnedAt ?? 0) - (a.colleague.pinnedAt ?? 0) ||
      standingOf(b).activeAt - standingOf(a).activeAt,
  )

const hereFirst = (rows: readonly DirectoryRow[], standingOf: StandingOf) => [
  ...rows.filter((row) => !standingOf(row).isAway),
  ...rows.filter((row) => standingOf(row).isAway),
]

/** The rows under their heads. A pinned colleague also stands in their group. */
export function directorySections(
  rows: readonly DirectoryRow[],
  groups: readonly ColleagueGroup[],
  standingOf: StandingOf,
  tr: Translate,
): DirectorySection[] {
  const sorted = sortColleagueRows(rows, standingOf)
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
    .map((section) => ({ ...section, rows: hereFirst(section.rows, standingOf) }))
}

const headHeight = 44
export const rowHeight = 72

/** Each section with the part of its rows that reaches into a stretch of the list. */
export function drawnSections(
  sections: readonly DirectorySection[],
  isClosed: (key: string) => boolean,
  { top, bottom }: { top: number; bottom: number },
) {
  let end = 0
  return sections.map((section) => {
    const rows = isClosed(section.key) ? [] : section.rows
    const start = end + headHeight
    end = start + rows.length * rowHeight
    const placeAt = (y: number) => Math.min(rows.length, Math.max(0, (y - start) / rowHeight))
    const from = Math.floor(placeAt(top))
    return { section, from, drawn: rows.slice(from, Math.ceil(placeAt(bottom))), height: end - start }
  })
}
