import { type SaverKey, saverKeyOf, saverOfWorker } from '../records/fields.ts'
import type { TaskLeg, WorkbenchTask } from '../records/task.ts'
import { taskLegs } from './taskLegs.ts'

/** What a task's discussion tells of the colleagues in it. */
export interface ReplyActivityDigest {
  /** Colleagues whose work that came of the discussion runs. */
  activeIds: readonly string[]
  /** Those who were spoken to last. */
  mentionedIds: readonly string[]
  /** When the newest reply came; 0 without any. */
  latestAt: number
}

/** What is known of the work on a task beside the task itself. */
export interface TaskActivity {
  digest?: ReplyActivityDigest
  /** Colleagues that a note just sent has mentioned. */
  pending?: readonly string[]
  /** Who works on it by the group's live activity, as workers are named there. */
  stage?: readonly string[]
}

export interface TaskSavers {
  legs: readonly TaskLeg[]
  /** Everybody who has to do with it. */
  allSavers: readonly SaverKey[]
  /** Those who are at work. */
  liveAiSavers: readonly SaverKey[]
}

/** Whether the person of a leg is at work on it by the task's own word. */
export const worksNow = (task: WorkbenchTask, { assignee, done, work }: TaskLeg) =>
  !task.done && !done && assignee.kind !== 'human' && work?.state === 'running' && !work.waitingForReply

export function taskSavers(task: WorkbenchTask, activity: TaskActivity = {}): TaskSavers {
  const { digest, pending = [], stage = [] } = activity
  const legs = taskLegs(task)
  const { activeFollowups } = task
  const active = activeFollowups === 0 ? [] : (digest?.activeIds ?? [])
  const named = [...(digest?.mentionedIds ?? []), ...pending, ...active, ...stage]
  const allSavers = new Set([
    ...legs.map(({ assignee }) => saverKeyOf(assignee)),
    ...named.map(saverOfWorker),
  ])

  const legOf = (worker: string) => {
    const isBot = worker.startsWith('bot:')
    const id = isBot ? worker.slice('bot:'.length) : worker
    return legs.find(({ assignee }) => assignee.kind === (isBot ? 'bot' : 'ai') && assignee.id === id)
  }
  const isLive = (worker: string) => {
    const isBot = worker.startsWith('bot:')
    if (isBot ? stage.includes(worker) : (activeFollowups ?? 0) > 0 || active.includes(worker)) return true
    const leg = legOf(worker)
    const hasStopped = leg?.work && (leg.work.state !== 'running' || leg.work.waitingForReply)
    return !task.done && !leg?.done && !hasStopped
  }
  const working = legs.filter((leg) => worksNow(task, leg)).map(({ assignee }) => saverKeyOf(assignee))
  const others = [...active, ...stage].filter(isLive).map(saverOfWorker)
  return { legs, allSavers: [...allSavers], liveAiSavers: [...new Set([...working, ...others])] }
}
