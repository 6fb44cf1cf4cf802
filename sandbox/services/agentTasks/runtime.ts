import type { Chat } from '../messaging/Chats.ts'

/** A computer that says nothing for so long has stopped. */
const longestRunMs = 10_000

/** What the computer of a private chat does: whoever was written to last is at work until the answer is there. */
export function privateRuntime({ messages }: Chat, now: number) {
  const last = messages.at(-1)
  const inProgress = last !== undefined && !last.agent && now - last.at < longestRunMs
  return {
    status: 'live',
    validForMs: 8000,
    version: 1,
    observedAt: now,
    inProgress,
    runId: inProgress ? `run-${last.seq}` : null,
    backgroundCount: 0,
  }
}
