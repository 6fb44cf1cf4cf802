import type { AnswerDraft } from '#attention/answer/answerDrafts.ts'
import { type AgentTask, isActivityFinished } from '../../data/live/tasks/agentTask.ts'

/** Where the half-written answer to a question of a task is kept. */
export const taskDraftKey = (taskId: string, questionId: string) => `task:${taskId}:${questionId}`

/** The ids of a task's questions that somebody else has answered while the user was writing. */
export function lateAnswers(
  { pendingAsk, status, taskId }: Pick<AgentTask, 'pendingAsk' | 'status' | 'taskId'>,
  drafts: ReadonlyMap<string, AnswerDraft>,
): string[] {
  if (!taskId) return []
  const start = taskDraftKey(taskId, '')
  const open = isActivityFinished(status) ? undefined : pendingAsk?.questionId
  return [...drafts].flatMap(([key, { isOnItsWay, typed }]) => {
    const questionId = key.slice(start.length)
    const isLate = key.startsWith(start) && questionId !== open
    return isLate && typed && !isOnItsWay ? questionId : []
  })
}
