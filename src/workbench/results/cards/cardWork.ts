import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import type { RosterFocus } from '../../people/rosterFocus.ts'
import { type SaverKey, saverKeyOf, saverOfWorker } from '../../records/fields.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import type { WorkbenchTranslate } from '../../texts/workbenchTr.ts'
import type { DiscussionPresence } from '../detail/discussionColleagues.ts'

export interface CardWork {
  /** The one who made the result works on it. */
  creatorLive: boolean
  /** Others who work on it or were asked to, with commas between them. */
  extraSavers: string
  /** Those of them who are at work. */
  liveExtraSavers: string
  /** Says who works on it; empty while nobody does. */
  label: string
  queuedCount: number
}

/** Who has to do with a result at the moment. Its parts are plain values, so that what is the same draws nothing. */
export function cardWork(
  { createdBy, id }: Pick<WorkbenchResult, 'createdBy' | 'id'>,
  { activeResultMap, queuedCounts }: Pick<RosterFocus, 'activeResultMap' | 'queuedCounts'>,
  presence: DiscussionPresence,
  members: readonly GroupRosterEntry[],
  tr: WorkbenchTranslate,
): CardWork {
  const { activeIds, mentionedIds } =
    presence.resultId === id ? presence : { activeIds: [], mentionedIds: [] }
  const working = [...(activeResultMap.get(id) ?? []), ...activeIds].map(saverOfWorker)
  const involved = new Set([...working, ...mentionedIds.map(saverOfWorker)])
  const extra = [...involved].filter((saver) => saver !== createdBy)
  const live = extra.filter((saver) => working.includes(saver))
  const nameOf = (saver: SaverKey) => members.find((member) => saverKeyOf(member) === saver)?.name
  const name = live.map(nameOf).find(Boolean) ?? nameOf(createdBy)
  return {
    creatorLive: working.includes(createdBy),
    extraSavers: extra.join(','),
    liveExtraSavers: live.join(','),
    label: working.length === 0 ? '' : name ? `${name}${tr('处理中', ' working')}` : tr('处理中'),
    queuedCount: queuedCounts.get(id) ?? 0,
  }
}
