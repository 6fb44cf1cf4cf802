import { buildDiscussionThreads, type Thread } from '../../discussion/threads.ts'
import type { ResultComment } from '../../records/comment.ts'
import type { ParticipantRef } from '../../records/fields.ts'
import { type AssignedTask, isAssignmentRecord } from '../replyActivityDigest.ts'

/** What a task's discussion consists of: what is said, and who was given the task. */
export type HistoryBlock =
  | { kind: 'thread'; thread: Thread; latestAt: number }
  | { kind: 'assignment'; reply: ResultComment; assignee: ParticipantRef; latestAt: number }

function assignmentIds(task: AssignedTask, replies: readonly ResultComment[]) {
  const records = replies.filter((reply) => isAssignmentRecord(task, reply)).map(({ id }) => id)
  return new Set([task.assignmentId, ...task.assignments.map((leg) => leg.assignmentId), ...records])
}

/** The newest comes first. What answers an assignment begins a thread of its own. */
export function historyBlocks(task: AssignedTask, replies: readonly ResultComment[]): HistoryBlock[] {
  const assigned = assignmentIds(task, replies)
  const said = replies.flatMap((reply) => {
    if (assigned.has(reply.id)) return []
    if (!reply.targetId || !assigned.has(reply.targetId)) return reply
    const { targetId: _, ...own } = reply
    return own
  })
  const threads = buildDiscussionThreads(said).map(
    (thread): HistoryBlock => ({ kind: 'thread', thread, latestAt: thread.latestAt }),
  )
  const rows = replies.flatMap((reply): HistoryBlock[] => {
    const [assignee] = reply.mentions
    const { createdAt: latestAt, id } = reply
    return assigned.has(id) && assignee ? [{ kind: 'assignment', reply, assignee, latestAt }] : []
  })
  return [...threads, ...rows].sort((one, other) => other.latestAt - one.latestAt)
}

/** How much is said; who was given the task doesn't count. */
export const countSaid = (blocks: readonly HistoryBlock[]) =>
  blocks.reduce((sum, block) => sum + (block.kind === 'thread' ? block.thread.items.length : 0), 0)
