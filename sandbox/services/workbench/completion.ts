/*
 * Records what follows when work on a task is finished. One path puts a result on the workbench
 * and links it to the task, the other marks the worker's leg as done and closes the task once no
 * leg is open. Both tell the chat after their changes are made.
 */
import type { World } from '../../core/world.ts'
import { participantAt, participantNamed, saverOf } from './participants.ts'
import type { Comment, GroupChat, Task, Work } from './records.ts'
import { cardOf, isTask, newId, tell, workbenchOf } from './state.ts'

/** A task that wants a result gets one from whoever has done it. */
export function deliver(world: World, chat: GroupChat, { cardId, isFollowup, worker }: Work) {
  const task = cardOf(chat, cardId)
  const maker = participantNamed(world, chat, participantAt(worker))
  // Follow-ups, work on results, tasks that expect no deliverable and workers who are not found
  // all end here, before anything is changed.
  if (!task || !isTask(task) || isFollowup || !task.expectedDeliverable || !maker) return undefined
  const now = world.clock.now()
  // A text of 50 characters gives its first 40 and the suffix.
  const title = `${task.text.slice(0, 40) || '附件'} · 成果`
  const text = `## ${title}\n\n| 店 | 本周 |\n| --- | ---: |\n| 湖滨 | 4210 |\n| 武林 | 3120 |`
  const id = newId('r')
  workbenchOf(chat).results.unshift({
    id,
    createdBy: saverOf(maker),
    createdName: maker.name,
    createdAt: now,
    sourceTaskId: task.id,
    workbenchId: task.workbenchId,
    versions: [{ revision: 1, kind: 'text', title, text, updatedAt: now }],
    comments: [],
  })
  const deliverable = { resultId: id, title, kind: 'text' as const }
  task.deliverables.push(deliverable)
  tell(world, chat, 'workbenches')
  return deliverable
}

/** An assignee has finished, as their reply says. */
export function completeLeg(world: World, chat: GroupChat, work: Work, reply: Comment) {
  const task = cardOf(chat, work.cardId)
  // The leg is found by the work object itself, so work that was replaced by a new assignment
  // can't complete the newer leg.
  const leg = task && isTask(task) && task.legs.find((candidate) => candidate.work === work)
  if (!leg) return
  Object.assign(leg, { done: true, completionId: reply.id })
  task.revision++
  closeWhenDone(task)
  tell(world, chat, 'workbench-tasks')
}

/** The last one to finish closes the task. */
export function closeWhenDone(task: Task) {
  // A task without legs passes this check and is closed.
  if (task.legs.some(({ done }) => !done)) return
  task.done = true
  // Last means last in the list, not in time: if B of the legs A and B finishes first, B's
  // completionId is still the one taken. If it is null, the task keeps its own.
  task.completionId = task.legs.at(-1)?.completionId ?? task.completionId
}
