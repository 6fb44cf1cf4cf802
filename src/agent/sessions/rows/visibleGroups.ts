import type { ProjectGroup } from './projectGroups.ts'

/** From where to where something reaches below the beginning of the list. */
export interface Stretch {
  top: number
  bottom: number
}

export interface RowHeights {
  head: number
  session: number
  /** Between an open group and the next head. */
  gap: number
}

interface VisibleGroup {
  group: ProjectGroup
  /** Its sessions from this place to the other are drawn. */
  from: number
  to: number
}

/** The groups of which something lies in the stretch, and how much room the others take up before and behind them. */
export function visibleGroups(
  groups: readonly ProjectGroup[],
  open: ReadonlySet<string>,
  { head, session, gap }: RowHeights,
  { top, bottom }: Stretch,
) {
  const visible: VisibleGroup[] = []
  let before = 0
  let after = 0
  let end = 0
  for (const group of groups) {
    const start = end
    const count = open.has(group.key) ? group.sessions.length : 0
    end += head + (count && count * session + gap)
    if (end <= top) before = end
    else if (start >= bottom) after += end - start
    else {
      const placeAt = (y: number) => Math.min(count, Math.max(0, (y - start - head) / session))
      visible.push({ group, from: Math.floor(placeAt(top)), to: Math.ceil(placeAt(bottom)) })
    }
  }
  return { visible, before, after }
}
