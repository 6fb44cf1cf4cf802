import type { TaskLeg, WorkbenchTask } from '../records/task.ts'

/** Everybody who does a task, each with their part of it. */
export function taskLegs(task: WorkbenchTask): readonly TaskLeg[] {
  const { assignee, assignmentId = '', assignments, completionId, done, work } = task
  if (assignments.length > 0) return assignments
  if (!assignee) return []
  return [{ assignee, assignmentId, done, ...(completionId && { completionId }), ...(work && { work }) }]
}

const isRunning = ({ work }: Pick<TaskLeg, 'work'>) => work?.state === 'running'

/** Whether it can be handed over together with others: not while somebody works on it. */
export const isBatchable = (task: WorkbenchTask) =>
  !task.done && !isRunning(task) && !taskLegs(task).some((leg) => !leg.done && isRunning(leg))
