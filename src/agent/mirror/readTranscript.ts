import { isRecord } from '#shared/records.ts'
import { readFusionRuns, readMessage, readTodos } from '#shared/transcript/readMessage.ts'
import type { StoredFusionRun, TranscriptWindow } from './transcriptWindow.ts'

export const countOf = (value: unknown) =>
  Number.isSafeInteger(value) && Number(value) >= 0 ? Number(value) : undefined

/** The answer to a question for a session's transcript; nothing when there is no such session. */
export function readTranscript(reply: unknown): TranscriptWindow | undefined {
  if (!isRecord(reply)) return undefined
  const { id, messages, msgOffset, userTurnsBefore, revision, fusionRuns, todos } = reply
  return {
    ...reply,
    id: typeof id === 'string' ? id : '',
    messages: Array.isArray(messages) ? messages.map(readMessage) : [],
    msgOffset: countOf(msgOffset),
    userTurnsBefore: countOf(userTurnsBefore),
    revision: countOf(revision),
    ...(fusionRuns !== undefined && { fusionRuns: readFusionRuns(fusionRuns) as StoredFusionRun[] }),
    ...(todos !== undefined && { todos: Array.isArray(todos) ? readTodos(todos) : undefined }),
  }
}
