import type { AnswerDraft } from '#attention/answer/answerDrafts.ts'
import { type AgentTaskStatus, isActivityFinished } from '../../data/live/tasks/agentTask.ts'

/** Where the half-written answer to a question of a task is kept. Others who use the phone may be asked the same. */
export const taskDraftKey = (me: string, taskId: string, questionId: string) =>
  `task:${me}:${taskId}:${questionId}`

/** The ids of a task's questions that somebody else has answered while the user was writing. */
export function lateAnswers(
  { pendingAsk, status, taskId }: Pick<AgentTaskStatus, 'pendingAsk' | 'status' | 'taskId'>,
  drafts: ReadonlyMap<string, AnswerDraft>,
  me: string,
): string[] {
  if (!taskId) return []
  const start = taskDraftKey(me, taskId, '')
  const open = isActivityFinished(status) ? undefined : pendingAsk?.questionId
  return [...drafts].flatMap(([key, { isOnItsWay, typed }]) => {
    const questionId = key.slice(start.length)
    const isLate = key.startsWith(start) && questionId !== open
    return isLate && typed && !isOnItsWay ? questionId : []
  })
}
