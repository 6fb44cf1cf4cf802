import type { ClaudeMessage } from '../claudeSession.ts'
import type { ClaudeComputer } from './ClaudeComputer.ts'

const isSaid = ({ role, kind, text }: ClaudeMessage, words: string) =>
  role === 'user' && !kind && text.trim() === words

/** The user's messages with these words: what was there before a further one of them left. */
export const sameMessages = (messages: readonly ClaudeMessage[], words: string) =>
  messages.filter((message) => isSaid(message, words)).map(({ id }) => id)

/** Whether a message has arrived since. */
export const hasArrived = (messages: readonly ClaudeMessage[], words: string, known: readonly string[]) =>
  sameMessages(messages, words).some((id) => !known.includes(id))

/** The session that a message has begun, if the computer made one since. */
export async function sessionBegunBy(
  computer: Pick<ClaudeComputer, 'sessions' | 'transcript'>,
  words: string,
  known: readonly string[],
) {
  for (const session of await computer.sessions()) {
    if (known.includes(session.id)) continue
    const { messages } = await computer.transcript(session.id)
    const first = messages.find(({ role }) => role === 'user')
    if (first && isSaid(first, words)) return session
  }
  return undefined
}
