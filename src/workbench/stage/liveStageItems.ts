import { plainTextSummary } from '#shared/text/plainTextSummary.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import type { RosterFocus } from '../people/rosterFocus.ts'
import type { BotActivity } from '../records/activity.ts'
import { type SaverKey, saverOfWorker } from '../records/fields.ts'
import type { ResultKind, WorkbenchResult } from '../records/result.ts'
import type { DiscussionPresence } from '../results/detail/discussionColleagues.ts'
import { redactUrls } from '../texts/redactUrls.ts'
import type { LiveTaskEntry } from './liveTasks.ts'

/** Somebody who works on a card. */
export interface LiveExecutor {
  saverKey: SaverKey
  /** Of the colleague or the bot. */
  id: string
  kind: 'ai' | 'bot'
  name: string
  /** Nothing for somebody who has left the group. */
  member?: GroupRosterEntry
  botActivity?: BotActivity
}

/** A task or result on which somebody works, or has worked a moment ago. */
export interface LiveStageItem {
  /** "task:" or "result:" and the id. */
  key: string
  /** By which the card is found: a result's bare id, or "task:" and a task's. */
  cardId: string
  entityType: 'task' | 'result'
  id: string
  /** Empty when nobody gave it one. */
  title: string
  summary?: string
  /** The task itself is done. */
  done?: boolean
  /** The work came of a discussion. */
  fromComment: boolean
  resultKind?: ResultKind
  executors: readonly LiveExecutor[]
  queuedCount: number
  /** When the work had ended. */
  finishedAt?: number
}

interface LiveStageSources {
  liveTasks: readonly LiveTaskEntry[]
  /** Those of the list first, then others that are worked on. */
  results: readonly WorkbenchResult[]
  focus: Pick<RosterFocus, 'activeResultMap' | 'botActivities' | 'queuedCounts'>
  presence: DiscussionPresence
  bySaver: ReadonlyMap<SaverKey, GroupRosterEntry>
}

const longestSummary = 180

/** Everything that is worked on now: tasks first. */
export function liveStageItems(sources: LiveStageSources): LiveStageItem[] {
  const { focus, liveTasks, results } = sources
  const items = new Map<string, LiveStageItem>()
  const add = (item: LiveStageItem) => {
    if (item.executors.length > 0 && !items.has(item.key)) items.set(item.key, item)
  }
  const executorOf = (saver: SaverKey) => liveExecutor(saver, sources)
  for (const { fromComment, liveSavers, task } of liveTasks) {
    const { done, id, text } = task
    add({
      key: `task:${id}`,
      cardId: `task:${id}`,
      entityType: 'task',
      id,
      title: redactUrls(text).trim(),
      done,
      fromComment,
      executors: liveSavers.map(executorOf),
      queuedCount: focus.queuedCounts.get(id) ?? 0,
    })
  }
  for (const result of results) {
    const { createdBy, id, kind } = result
    const { fromDiscussion, savers } = saversAtWorkOn(id, sources)
    add({
      key: `result:${id}`,
      cardId: id,
      entityType: 'result',
      id,
      ...wordsOf(result),
      fromComment: fromDiscussion || savers.some((saver) => saver !== createdBy),
      resultKind: kind,
      executors: savers.map(executorOf),
      queuedCount: focus.queuedCounts.get(id) ?? 0,
    })
  }
  return [...items.values()]
}

/** Who works on a result, be it that the relay tells so or the discussion that is open. */
export function saversAtWorkOn(
  resultId: string,
  { focus, presence }: Pick<LiveStageSources, 'focus' | 'presence'>,
) {
  const discussed = presence.resultId === resultId ? presence.activeIds : []
  const workers = [...(focus.activeResultMap.get(resultId) ?? []), ...discussed]
  return { savers: [...new Set(workers.map(saverOfWorker))], fromDiscussion: discussed.length > 0 }
}

function liveExecutor(saverKey: SaverKey, { bySaver, focus }: LiveStageSources): LiveExecutor {
  const member = bySaver.get(saverKey)
  const isAi = saverKey.startsWith('agent:')
  const id = isAi ? saverKey.slice('agent:'.length) : saverKey
  const kind = member?.kind === 'bot' || !isAi ? 'bot' : 'ai'
  const executor = { saverKey, id, kind, name: member?.name ?? id, ...(member && { member }) } as const
  const botActivity = focus.botActivities.get(id) ?? focus.botActivities.get(`bot:${id}`)
  return kind === 'bot' && botActivity ? { ...executor, botActivity } : executor
}

function wordsOf({ attachment, kind, text, title }: WorkbenchResult) {
  const shown = redactUrls(title.trim() || (attachment?.name ?? '')).trim()
  if (kind !== 'text') return { title: shown }
  const plainTitle = plainTextSummary(shown, longestSummary)
  const summary = plainTextSummary(redactUrls(text), longestSummary)
  return { title: plainTitle, ...(summary && summary !== plainTitle && { summary }) }
}
