/*
 * Gathers the sessions of all four histories into one list, the main conversation first.
 */
import type { Computer } from '../../computer/computer.ts'
import type { SessionTraits } from '../session.ts'
import { codeSessions } from './codeSessions.ts'
import { colleagueSessions } from './colleagueSessions.ts'
import { errandSessions } from './errands.ts'
import { mainSession } from './mainSession.ts'

/** The conversations that a computer had before the phone came. */
export function startingSessions(computer: Computer): SessionTraits[] {
  // Read once and passed on, so all histories count back from the same moment and their times stay
  // comparable.
  const now = computer.clock.now()
  return [
    mainSession(computer, now),
    ...codeSessions(computer, now),
    ...errandSessions(computer, now),
    ...colleagueSessions(computer, now),
  ]
}
