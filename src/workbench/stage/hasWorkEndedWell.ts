import { type SaverKey, saverKeyOf } from '../records/fields.ts'
import type { WorkbenchTask } from '../records/task.ts'
import { taskLegs } from '../tasks/taskLegs.ts'

/** Whether those who have stopped are done with a task. They may also wait for an answer, or have failed. */
export function hasWorkEndedWell(task: WorkbenchTask, savers: readonly SaverKey[]): boolean {
  if ((task.activeFollowups ?? 0) > 0) return false
  return taskLegs(task).every(({ assignee, done, work }) => {
    if (task.done || done || !savers.includes(saverKeyOf(assignee))) return true
    // Bots tell nothing but that they work.
    return work ? work.state === 'done' && !work.waitingForReply : assignee.kind === 'bot'
  })
}
