/*
 * Handles a new comment on a card in a fixed order: it is stored, open questions that it replies
 * to are answered, those it mentions are notified or asked, and last the author of the comment it
 * replies to hears of it. The order keeps a worker from being both answered and asked anew.
 */
import type { World } from '../../core/world.ts'
import { attachmentRows } from './attachments.ts'
import { notice, originOf } from './notices.ts'
import { participantNamed, workerOf } from './participants.ts'
import type { Comment, GroupChat, Participant, Result, Task } from './records.ts'
import { workbenchOf } from './state.ts'
import { answer, approvalsOf, askFor } from './work.ts'

/** Adds what somebody says about a card: whoever it names hears of it, and colleagues and bots get to work. */
export function discuss(world: World, chat: GroupChat, card: Result | Task, comment: Comment) {
  card.comments.push(comment)
  // Only work on this card with an open question counts. The list is complete before the first
  // answer, so answering can't change which ones match.
  const answered = workbenchOf(chat).works.filter((work) => {
    const isMeant =
      [work.questionId, work.commentId].includes(comment.targetId) ||
      comment.mentions.some((one) => workerOf(one) === work.worker)
    return work.cardId === card.id && work.questionId !== undefined && isMeant
  })
  for (const work of answered) answer(world, chat, work)
  const tellPerson = (to: Participant, kind: 'mention' | 'reply') => {
    const name = participantNamed(world, chat, to)?.name
    // Nobody gets a notice of their own comment, and colleagues and bots get none at all.
    if (to.kind === 'human' && to.id !== comment.author.id)
      notice(world, name, { kind, conv: chat.id, ...originOf(card.id) })
  }
  for (const one of comment.mentions) {
    if (one.kind === 'human') tellPerson(one, 'mention')
    else if (!answered.some(({ worker }) => worker === workerOf(one)))
      askFor(world, chat, one, { comment, cardId: card.id, isFollowup: true })
  }
  const target = card.comments.find(({ id }) => id === comment.targetId)?.author
  // Whoever is mentioned as well has had a notice already, so one comment doesn't bring the same
  // person two.
  if (target && !comment.mentions.some(({ id }) => id === target.id)) tellPerson(target, 'reply')
}

/** A comment as the one who asks may deal with it. */
export const commentRow = (world: World, chat: GroupChat, reader: string, comment: Comment) => ({
  ...comment,
  ...(comment.attachments && { attachments: attachmentRows(world, comment.attachments) }),
  approvals: approvalsOf(chat, comment.id, reader),
})
