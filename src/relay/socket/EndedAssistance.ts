import { isRecord } from '#shared/records.ts'
import type { RelayFrame } from './frames.ts'

const closedStates: readonly unknown[] = ['declined', 'cancelled', 'ended', 'expired']

/**
 * What the user has ended while the relay may not have heard it: it is told over each new socket until it agrees, or
 * the friend would go on reading that his computer is in use.
 */
export class EndedAssistance {
  readonly #sessions = new Set<string>()

  constructor(private readonly send: (sessionId: string) => void) {}

  add(sessionId: string) {
    this.#sessions.add(sessionId)
    this.send(sessionId)
  }

  tell() {
    for (const sessionId of this.#sessions) this.send(sessionId)
  }

  /** The relay says that one is over, or that it knows none. */
  heed({ session, sessionId, t }: RelayFrame) {
    if (t === 'friend-remote-end' || t === 'friend-remote-error') this.#sessions.delete(String(sessionId))
    if (isRecord(session) && closedStates.includes(session.state)) this.#sessions.delete(String(session.id))
  }

  /** The next user has other friends. */
  clear() {
    this.#sessions.clear()
  }
}
