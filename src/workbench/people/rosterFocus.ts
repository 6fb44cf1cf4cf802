import { sameJson } from '#shared/sameJson.ts'
import type { BackgroundItem, BotActivity, WorkbenchActivity } from '../records/activity.ts'
import { type SaverKey, saverKeyOf } from '../records/fields.ts'
import type { GroupRosterEntry } from './groupRosterLoader.ts'

/** Who is at work in the open space, and on what. */
export interface RosterFocus {
  /** The relay has told of the open space. Until then everything is empty, and means nothing. */
  isKnown: boolean
  workingSavers: ReadonlySet<SaverKey>
  /** By result or task: the ids of those at work on it, bots' with "bot:" before them. */
  activeResultMap: ReadonlyMap<string, readonly string[]>
  /** How many requests wait for each result or task. */
  queuedCounts: ReadonlyMap<string, number>
  /** By the bot's id, and by the one it has as a colleague. */
  botActivities: ReadonlyMap<string, BotActivity>
  /** AI colleagues with work in the background, by their ids; what it is may be unknown. */
  background: ReadonlyMap<string, readonly BackgroundItem[]>
}

export const nobodyAtWork: RosterFocus = {
  isKnown: false,
  workingSavers: new Set(),
  activeResultMap: new Map(),
  queuedCounts: new Map(),
  botActivities: new Map(),
  background: new Map(),
}

function workersByCard({ activeResults, runningResults }: WorkbenchActivity) {
  const byCard = new Map<string, string[]>()
  const running = runningResults ?? activeResults.filter(({ colleagueId }) => colleagueId.startsWith('bot:'))
  for (const { colleagueId, resultId } of running) {
    const workers = byCard.get(resultId) ?? []
    if (!workers.includes(colleagueId)) byCard.set(resultId, [...workers, colleagueId])
  }
  return byCard
}

function countsOf(ids: readonly string[]) {
  const counts = new Map<string, number>()
  for (const id of ids) counts.set(id, (counts.get(id) ?? 0) + 1)
  return counts
}

/** People do their work elsewhere. */
const isAtWork = (member: GroupRosterEntry, working: ReadonlySet<string>) =>
  member.kind !== 'human' &&
  [member.id, `bot:${member.id}`, saverKeyOf(member)].some((name) => working.has(name))

/** What is the same as before keeps its identity, so that nobody draws it again. */
const kept = <Part extends Iterable<unknown>>(before: Part, now: Part) =>
  sameJson([...before], [...now]) ? before : now

/** `alsoWorking` has those whom a task or a discussion knows to be at work, by their ids or savers' keys. */
export function rosterFocus(
  before: RosterFocus,
  activity: WorkbenchActivity | undefined,
  members: readonly GroupRosterEntry[],
  alsoWorking: Iterable<string>,
): RosterFocus {
  const background = new Map(
    activity?.summaries.flatMap(({ background, bgItems, id }) =>
      background || bgItems.length > 0 ? [[id, bgItems]] : [],
    ),
  )
  const working = new Set([...background.keys(), ...(activity?.workingIds ?? []), ...alsoWorking])
  const bots = activity?.botActivities ?? []
  const now: RosterFocus = {
    isKnown: activity !== undefined,
    workingSavers: new Set(members.filter((member) => isAtWork(member, working)).map(saverKeyOf)),
    activeResultMap: activity ? workersByCard(activity) : nobodyAtWork.activeResultMap,
    queuedCounts: countsOf(activity?.queuedResults ?? []),
    botActivities: new Map(
      bots.flatMap((bot) => [bot.botId, bot.colleagueId].flatMap((id) => (id ? [[id, bot]] : []))),
    ),
    background,
  }
  const stable: RosterFocus = {
    isKnown: now.isKnown,
    workingSavers: kept(before.workingSavers, now.workingSavers),
    activeResultMap: kept(before.activeResultMap, now.activeResultMap),
    queuedCounts: kept(before.queuedCounts, now.queuedCounts),
    botActivities: kept(before.botActivities, now.botActivities),
    background: kept(before.background, now.background),
  }
  const names = Object.keys(stable) as (keyof RosterFocus)[]
  return names.every((name) => stable[name] === before[name]) ? before : stable
}
