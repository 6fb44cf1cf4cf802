import type { ResultComment } from '../records/comment.ts'
import type { ReplyActivityDigest } from './taskSavers.ts'

const mostMentioned = 8

/** A reply that only tells who has the task. */
export const isAssignmentRecord = ({ mentions, targetId }: ResultComment) =>
  targetId === undefined && mentions.length > 0

/** What a task's discussion tells of the colleagues in it. */
export function replyActivityDigest(replies: readonly ResultComment[]): ReplyActivityDigest {
  const active = new Set<string>()
  const engaged = new Set<string>()
  const newestFirst = [...replies].sort((one, other) => other.createdAt - one.createdAt)
  for (const reply of newestFirst) {
    const { approvals, author, mentions } = reply
    for (const { colleagueId, status, waitingForReply, workState } of approvals) {
      if (status !== 'denied') engaged.add(colleagueId)
      if (status === 'approved' && workState === 'running' && !waitingForReply) active.add(colleagueId)
    }
    if (!isAssignmentRecord(reply))
      for (const { kind, id } of [...mentions, author]) if (kind === 'ai' && id) engaged.add(id)
  }
  return {
    activeIds: [...active].sort(),
    mentionedIds: [...engaged].slice(0, mostMentioned),
    latestAt: newestFirst[0]?.createdAt ?? 0,
  }
}
