import type { ClaudeMessage, ClaudeSession } from '../claudeSession.ts'
import type { ClaudeComputer } from './ClaudeComputer.ts'

/** What became of a message that left; "unclear" when the computer has another one that came since. */
export type Fate = 'arrived' | 'missing' | 'unclear'

/** What a transcript tells of a message that left when it ended with `last`. */
export function fateIn(messages: readonly ClaudeMessage[], words: string, last?: string): Fate {
  const place = messages.findLastIndex(({ id }) => id === last)
  if (last !== undefined && place < 0) return 'unclear'
  const since = messages.slice(place + 1).filter(({ role, kind }) => role === 'user' && !kind)
  if (since.some(({ text }) => text.trim() === words)) return 'arrived'
  return since.length > 0 ? 'unclear' : 'missing'
}

/** The session that a message has begun, if the computer made one beside those that are known. */
export async function sessionBegunBy(
  computer: Pick<ClaudeComputer, 'sessions' | 'transcript'>,
  words: string,
  known: readonly string[],
): Promise<ClaudeSession | 'missing' | 'unclear'> {
  const others = (await computer.sessions()).filter(({ id }) => !known.includes(id))
  for (const session of others) {
    const { messages } = await computer.transcript(session.id)
    const first = messages.find(({ role }) => role === 'user')
    if (first && fateIn([first], words) === 'arrived') return session
  }
  return others.length > 0 ? 'unclear' : 'missing'
}
