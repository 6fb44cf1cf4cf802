/*
 * Turns a task into the row that one reader gets. Comments stay out, empty attachments and
 * deliverables are dropped, and a bot's or colleague's work is cut down to its state and what this
 * reader may do about it.
 */
import type { World } from '../../core/world.ts'
import { attachmentRows } from './attachments.ts'
import { ownerOf } from './participants.ts'
import type { GroupChat, Leg, Task, Work } from './records.ts'
import { workbenchOf } from './state.ts'
import { isActive } from './work.ts'

/** A task as the one who asks may deal with it. */
export function taskRow(world: World, chat: GroupChat, reader: string, task: Task) {
  const { attachments, comments: _, deliverables, legs, ...fields } = task
  const assignments = legs.map((leg) => legRow(chat, reader, leg))
  const [first] = assignments
  const followups = workbenchOf(chat).works.filter((work) => {
    return work.cardId === task.id && work.isFollowup && isActive(work)
  })
  // The task's fields come after those of the first leg and win where both have one, so `done`
  // speaks of the whole task even when the first leg is done already.
  return {
    ...first,
    ...fields,
    activeFollowups: followups.length,
    ...(attachments.length > 0 && { attachments: attachmentRows(world, attachments) }),
    ...(assignments.length > 1 && { assignments }),
    ...(deliverables.length > 0 && { deliverables }),
  }
}

/** What a bot does is told by the group's activity alone. */
function legRow(chat: GroupChat, reader: string, { work, ...leg }: Leg) {
  if (!work || leg.assignee.kind !== 'ai' || work.state === 'cancelled') return leg
  return { ...leg, work: workRow(chat, reader, work) }
}

function workRow(chat: GroupChat, reader: string, { batch, id, questionId, state, worker }: Work) {
  const isOwner = ownerOf(chat, worker) === reader
  // In a batch of three with one already allowed this gives 2, on each row of the batch.
  const awaitingCount = workbenchOf(chat).works.filter((other) => {
    return other.state === 'awaiting' && other.batch?.id === batch?.id
  }).length
  return {
    id,
    state,
    waitingForReply: questionId !== undefined,
    canDecide: state === 'awaiting' && isOwner,
    canAnswer: isOwner,
    ...(batch && { batch: { ...batch, awaitingCount } }),
  }
}
