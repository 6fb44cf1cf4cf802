import type { ResultComment } from '../records/comment.ts'
import { type SaverKey, saverKeyOf, saverOfWorker } from '../records/fields.ts'
import type { TaskLeg, WorkbenchTask } from '../records/task.ts'
import { taskLegs } from '../tasks/taskLegs.ts'

/** Bots tell nothing but that they work. */
const isDone = ({ assignee, done, work }: TaskLeg) =>
  done || (work ? work.state === 'done' && !work.waitingForReply : assignee.kind === 'bot')

function lastAskedOf(saver: SaverKey, comments: readonly ResultComment[]) {
  const newestFirst = [...comments].sort((one, other) => other.createdAt - one.createdAt)
  return newestFirst
    .flatMap(({ approvals }) => approvals)
    .find(({ colleagueId }) => saverOfWorker(colleagueId) === saver)
}

/**
 * Whether each of those who have stopped is done with a task, be it with a part of it or with what came of its
 * discussion. They may also wait for an answer, have failed or been stopped.
 */
export async function hasWorkEndedWell(
  task: WorkbenchTask,
  savers: readonly SaverKey[],
  readReplies: () => Promise<readonly ResultComment[]>,
): Promise<boolean> {
  if ((task.activeFollowups ?? 0) > 0) return false
  const legs = taskLegs(task)
  const others = savers.filter((saver) => {
    const leg = legs.find(({ assignee }) => saverKeyOf(assignee) === saver)
    return !leg || !(task.done || isDone(leg))
  })
  if (others.length === 0) return true
  const replies = await readReplies()
  return others.every((saver) => lastAskedOf(saver, replies)?.workState === 'done')
}

/** Whether the work on a result has ended well: its discussion tells how colleagues stand, and nothing of bots. */
export const hasDiscussedWorkEndedWell = (comments: readonly ResultComment[], savers: readonly SaverKey[]) =>
  savers.every((saver) => (lastAskedOf(saver, comments)?.workState || 'done') === 'done')
