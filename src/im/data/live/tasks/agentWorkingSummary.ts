/*
 * Selects the tasks that go on without waiting for a person, and separately leaves out those
 * already shown as background work. Both functions keep the order of the list and change nothing
 * in it; the caller supplies the time and the texts.
 */
import {
  type AgentTaskStatus,
  activityCurrentStep,
  activityElapsedMs,
  isActivityFinished,
  needsUserAction,
} from './agentTask.ts'
import { buildBackgroundWorkGroups } from './backgroundWork.ts'

interface WorkingEntry {
  key: string
  name: string
  label: string
  tookMs: number | undefined
}

/** Who is at work without needing anybody; nothing when nobody is. */
export function agentWorkingSummary(
  tasks: readonly AgentTaskStatus[],
  fetchedAt: number,
  now: number,
  texts: { queued: string; working: string },
): { count: number; entries: readonly WorkingEntry[] } | undefined {
  const entries = tasks.flatMap((task, index): WorkingEntry[] => {
    const { name, stage, status, taskId } = task
    if (!name || isActivityFinished(status) || needsUserAction(task)) return []
    const label = stage === 'queued' ? texts.queued : (activityCurrentStep(task) ?? texts.working)
    // The index is that of the whole list, so an entry without a task id gets another key when
    // tasks before it come or go.
    return [
      { key: taskId ?? `${name}#${index}`, name, label, tookMs: activityElapsedMs(task, fetchedAt, now) },
    ]
  })
  return entries.length > 0 ? { count: new Set(entries.map(({ name }) => name)).size, entries } : undefined
}

/** The tasks without those that show as work in the background already. */
export function withoutBackgroundWork(tasks: readonly AgentTaskStatus[]) {
  const shown = new Set(
    buildBackgroundWorkGroups(tasks).flatMap(({ cards }) => cards.map(({ taskId }) => taskId)),
  )
  // Matching by id removes repeated records of a shown task too; a task without an id stays.
  return tasks.filter(({ background, taskId }) => !(background && taskId && shown.has(taskId)))
}
