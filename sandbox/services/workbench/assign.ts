/*
 * Turns a list of assignees into the legs of a task, one for each. Work of legs that don't stay is
 * cancelled first, legs that may stay are reused as they are, and begin makes the others. Each new
 * leg starts with a comment on the task, whose id becomes the assignmentId; a colleague or bot is
 * then asked to work, and a person gets a notice.
 */
import type { World } from '../../core/world.ts'
import { commentBy } from './commentBy.ts'
import { notice, originOf } from './notices.ts'
import { memberCalled, participantNamed } from './participants.ts'
import type { GroupChat, Leg, Participant, Task, Work } from './records.ts'
import { askFor, end, isActive } from './work.ts'

/** Says who does a task from now on. Whoever is at it already, or has finished, isn't disturbed. */
export function assign(
  world: World,
  chat: GroupChat,
  task: Task,
  by: string,
  assignees: readonly Participant[],
  batch?: Work['batch'],
) {
  // A batch keeps nothing, so everybody starts anew. Otherwise a leg whose work is neither done
  // nor active, such as a failed one, is begun again.
  const keeps = (leg: Leg) =>
    !batch &&
    assignees.some(({ id }) => id === leg.assignee.id) &&
    (leg.done || leg.assignee.kind === 'human' || (leg.work !== undefined && isActive(leg.work)))
  for (const { work } of task.legs.filter((leg) => !keeps(leg)))
    if (work && isActive(work)) end(world, chat, work, 'cancelled')
  const kept = task.legs.filter(keeps)
  // With legs for A and B and assignees A and C, A's active leg stays the same object, B's work
  // has been cancelled and C begins. The legs take the order of the assignees, which closeWhenDone
  // relies on for the completionId.
  task.legs = assignees.map((assignee) => {
    const known = kept.find((leg) => leg.assignee.id === assignee.id)
    return known ?? begin(world, chat, task, by, assignee, batch)
  })
}

function begin(
  world: World,
  chat: GroupChat,
  task: Task,
  by: string,
  assignee: Participant,
  batch?: Work['batch'],
): Leg {
  const comment = commentBy(world, memberCalled(world, by), { text: task.text, mentions: [assignee] })
  task.comments.push(comment)
  const leg: Leg = { assignee, assignmentId: comment.id, completionId: null, done: false }
  if (assignee.kind !== 'human')
    return {
      ...leg,
      work: askFor(world, chat, assignee, { comment, cardId: task.id, isFollowup: false, batch }),
    }
  const name = participantNamed(world, chat, assignee)?.name
  // Those who give themselves a task need no notice.
  if (name !== by) notice(world, name, { kind: 'mention', conv: chat.id, ...originOf(task.id) })
  return leg
}
