/*
 * Turns the groups told by the relay into what the hub lists and counts. Listing, filtering and
 * the count of spaces all go through hubGroupSpaces, so a group without spaces of its own is
 * treated as having one everywhere. The functions keep no state and leave the groups they are
 * given unchanged.
 */
import type { WorkbenchHubGroup, WorkbenchSpace } from '../records/space.ts'
import { hubSpaceName } from '../spaces/spaceIcons.ts'
import type { WorkbenchTranslate } from '../texts/workbenchTr.ts'

export interface WorkbenchSummary {
  groupCount: number
  spaceCount: number
  runningCount: number
  openTaskCount: number
}

/** A group that has made no spaces has its default one. */
export function hubGroupSpaces(group: WorkbenchHubGroup): readonly WorkbenchSpace[] {
  if (group.workbenches.length > 0) return group.workbenches
  const { conv, openTaskCount, resultCount, runningCount } = group
  // The made-up space takes over the group's figures, so the filters judge it by the work of the
  // whole group.
  const about = { conv, resultCount, openTaskCount, runningCount }
  return [{ id: '', name: '', icon: '', isDefault: true, position: 0, createdAt: 0, updatedAt: 0, ...about }]
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)

/**
 * Running work and open tasks are summed from the groups' own figures, not from their spaces.
 */
export const summarizeWorkbenchGroups = (groups: readonly WorkbenchHubGroup[]): WorkbenchSummary => ({
  groupCount: groups.length,
  spaceCount: sum(groups.map((group) => hubGroupSpaces(group).length)),
  runningCount: sum(groups.map(({ runningCount }) => runningCount)),
  openTaskCount: sum(groups.map(({ openTaskCount }) => openTaskCount)),
})

export type HubFilter = 'all' | 'running' | 'tasks'

/**
 * Shared by the list and the counts, so the number on a filter and the rows it leaves follow the
 * same test.
 */
const isKept: { [Filter in HubFilter]: (space: WorkbenchSpace) => boolean } = {
  all: () => true,
  running: ({ runningCount }) => runningCount > 0,
  tasks: ({ openTaskCount }) => openTaskCount > 0,
}

export interface ListedGroup {
  group: WorkbenchHubGroup
  spaces: readonly WorkbenchSpace[]
}

/** The groups with those of their spaces that are asked for; a search looks at both their names. */
export function filterHubGroups(
  groups: readonly WorkbenchHubGroup[],
  { text, filter }: { text: string; filter: HubFilter },
  tr: WorkbenchTranslate,
): ListedGroup[] {
  // An empty search is contained in every name and so keeps everything.
  const wanted = text.trim().toLowerCase()
  const has = (name: string) => name.toLowerCase().includes(wanted)
  return groups
    .map((group) => {
      const spaces = hubGroupSpaces(group).filter(isKept[filter])
      // A match on the group's title keeps all spaces that passed the filter, without looking at
      // their names. Searching "门店" under the running filter thus leaves just its running space;
      // otherwise a space must match by its shown name, which is how "默认" finds an unnamed default
      // one.
      return {
        group,
        spaces: has(group.title) ? spaces : spaces.filter((space) => has(hubSpaceName(space, tr))),
      }
    })
    .filter(({ spaces }) => spaces.length > 0)
}

/** How many spaces each filter would leave. */
export const countSpaces = (groups: readonly WorkbenchHubGroup[], filter: HubFilter) =>
  sum(groups.map((group) => hubGroupSpaces(group).filter(isKept[filter]).length))
