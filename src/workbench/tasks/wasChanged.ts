import { isGone } from '../api/workbenchRequest.ts'
import { isSame } from '../discussion/replyTarget.ts'
import { peopleOf } from '../people/People.ts'
import type { ParticipantRef } from '../records/fields.ts'
import type { WorkbenchTaskOp } from '../records/task.ts'
import type { Workbench } from '../Workbench.ts'
import { hasFailed, taskLegs } from './taskLegs.ts'

/** An order that can be told from what has become of its task. */
export type TaskChange = Extract<WorkbenchTaskOp, { op: 'assign' | 'cancel_work' | 'complete' | 'delete' }>

export const isTaskChange = (order: WorkbenchTaskOp): order is TaskChange =>
  ['assign', 'cancel_work', 'complete', 'delete'].includes(order.op)

/** Asks the relay whether a change was made whose answer got lost. */
export async function wasChanged(workbench: Workbench, order: TaskChange): Promise<boolean> {
  const { get, replies } = workbench.api.workbench
  const task = await get(order.id).catch((error: unknown) => {
    if (!isGone(error)) throw error
  })
  if (order.op === 'delete') return !task
  if (!task || task.revision <= order.revision) return false
  const legs = taskLegs(task)
  if (order.op === 'assign') {
    const { assignee, assignees = assignee ? [assignee] : [] } = order
    const isMeant = (person: ParticipantRef) => assignees.some((one) => isSame(one, person))
    return legs.length === assignees.length && legs.every((leg) => isMeant(leg.assignee) && !hasFailed(leg))
  }
  const { comments } = await replies(order.id)
  if (order.op === 'cancel_work') {
    const work = comments.flatMap(({ approvals }) => approvals).find(({ taskId }) => taskId === order.workId)
    return work !== undefined && !['awaiting', 'pending', 'running'].includes(work.workState)
  }
  const me = peopleOf(workbench)
    .snapshot()
    .members.find(({ self }) => self)
  const isMine = (person: ParticipantRef) => me !== undefined && isSame(person, me)
  const isDone = task.done || legs.some(({ assignee, done }) => done && isMine(assignee))
  // Somebody else may have closed the task, without what was to be said.
  return isDone && (!order.text || comments.some(({ author, text }) => text === order.text && isMine(author)))
}
