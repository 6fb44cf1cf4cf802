import type { TaskLeg, WorkbenchTask } from '../records/task.ts'

/** Everybody who does a task, each with their part of it. */
export function taskLegs(task: WorkbenchTask): readonly TaskLeg[] {
  const { assignee, assignmentId = '', assignments, completionId, done, work } = task
  if (assignments.length > 0) return assignments
  if (!assignee) return []
  return [{ assignee, assignmentId, done, ...(completionId && { completionId }), ...(work && { work }) }]
}

const isRunning = ({ work }: Pick<TaskLeg, 'work'>) => work?.state === 'running'

/** The part came to nothing and can be given out again. */
export const hasFailed = ({ done, work }: TaskLeg) =>
  !done && (work?.state === 'failed' || work?.state === 'denied')

/** Whether it can be handed over together with others: not while somebody works on it. */
export const isBatchable = (task: WorkbenchTask) =>
  !task.done && !isRunning(task) && !taskLegs(task).some((leg) => !leg.done && isRunning(leg))

/** Whether work ends with the task, be it anybody's part or what came of its discussion. */
export const hasPendingWork = (task: WorkbenchTask) =>
  (task.activeFollowups ?? 0) > 0 ||
  (!task.done &&
    [task, ...taskLegs(task).filter(({ done }) => !done)].some(
      ({ work }) => work && ['awaiting', 'pending', 'running'].includes(work.state),
    ))
