import type { ResultComment } from '../records/comment.ts'
import type { WorkbenchTask } from '../records/task.ts'
import type { ReplyActivityDigest } from './taskSavers.ts'

const mostMentioned = 8

/** What tells the records of a task's assignments. */
export type AssignedTask = Pick<WorkbenchTask, 'assignmentId' | 'assignments' | 'text'>

/** A reply that only tells who has the task, or had it: such a one says no more than the task itself. */
export function isAssignmentRecord(task: AssignedTask, { id, mentions, targetId, text }: ResultComment) {
  if (id === task.assignmentId || task.assignments.some((leg) => leg.assignmentId === id)) return true
  return targetId === undefined && mentions.length > 0 && task.text.includes(text.trim())
}

/** What a task's discussion tells of the colleagues in it. */
export function replyActivityDigest(
  task: AssignedTask,
  replies: readonly ResultComment[],
): ReplyActivityDigest {
  const active = new Set<string>()
  const engaged = new Set<string>()
  const newestFirst = [...replies].sort((one, other) => other.createdAt - one.createdAt)
  for (const reply of newestFirst) {
    const { approvals, author, mentions } = reply
    for (const { colleagueId, status, waitingForReply, workState } of approvals) {
      if (status !== 'denied') engaged.add(colleagueId)
      if (status === 'approved' && workState === 'running' && !waitingForReply) active.add(colleagueId)
    }
    if (!isAssignmentRecord(task, reply))
      for (const { kind, id } of [...mentions, author]) if (kind === 'ai' && id) engaged.add(id)
  }
  return {
    activeIds: [...active].sort(),
    mentionedIds: [...engaged].slice(0, mostMentioned),
    latestAt: newestFirst[0]?.createdAt ?? 0,
  }
}
