import { withoutEndingSlashes } from './labels.ts'
import { pinnedFirst, type SessionListRow, sessionFolders } from './sessionListRow.ts'

/** The sessions that work in one folder. */
export interface ProjectGroup {
  /** The same for every spelling of the path; empty for sessions without a folder. */
  key: string
  /** The path as the computer spells it. */
  cwd: string
  /** As much of the path as tells it from the others. */
  label: string
  pinned: boolean
  sessions: readonly SessionListRow[]
}

/** When each pinned group was pinned, by its key. */
export type PinnedGroups = ReadonlyMap<string, number>

export const projectGroupKey = (path: string) =>
  (withoutEndingSlashes(path) || path.slice(0, 1)).replaceAll('\\', '/').toLowerCase()

/** One group for each folder, in the order of their newest sessions; pinned ones come first. */
export function groupSessionsByProject(
  rows: readonly SessionListRow[],
  { pinnedGroups }: { pinnedGroups: PinnedGroups },
): readonly ProjectGroup[] {
  const found = new Map<string, { cwd: string; sessions: Map<string, SessionListRow> }>()
  for (const row of rows) {
    for (const cwd of sessionFolders(row)) {
      const key = projectGroupKey(cwd)
      const group = found.get(key) ?? { cwd, sessions: new Map() }
      found.set(key, group)
      if (!group.sessions.has(row.id)) group.sessions.set(row.id, row)
    }
  }
  const labels = shortestDistinctLabels([...found.values()].map(({ cwd }) => cwd))
  const groups = [...found].map(([key, { cwd, sessions }], at) => ({
    key,
    cwd,
    label: labels[at]!,
    pinned: pinnedGroups.has(key),
    sessions: pinnedFirst([...sessions.values()]),
  }))
  const pinned = groups.filter((group) => group.pinned)
  pinned.sort((a, b) => pinnedGroups.get(b.key)! - pinnedGroups.get(a.key)!)
  return [...pinned, ...groups.filter((group) => !group.pinned)]
}

/** The name of each folder; where two are alike, with as many folders above them as tell them apart. */
export function shortestDistinctLabels(paths: readonly string[]): string[] {
  const parts = paths.map((path) => path.split(/[\\/]+/).filter(Boolean))
  const depths = paths.map(() => 1)
  const labelOf = (at: number) => parts[at]!.slice(-depths[at]!).join('/') || paths[at]!
  for (;;) {
    const byLabel = new Map<string, number[]>()
    for (const at of paths.keys()) {
      const label = labelOf(at).toLowerCase()
      const alike = byLabel.get(label)
      if (alike) alike.push(at)
      else byLabel.set(label, [at])
    }
    const growing = [...byLabel.values()]
      .filter((alike) => alike.length > 1)
      .flat()
      .filter((at) => depths[at]! < parts[at]!.length)
    if (growing.length === 0) return paths.map((_, at) => labelOf(at))
    for (const at of growing) depths[at]!++
  }
}
