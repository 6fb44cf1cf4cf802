import type { Clock } from '#platform/clock.ts'
import { isUnconfirmed } from '#relay/errors.ts'
import { runInactivityTimeoutMs } from '#relay/socket/HostStreams.ts'
import type { ClaudeComputer } from './ClaudeComputer.ts'
import type { ClaudeRun } from './ClaudeRun.ts'

interface Parts {
  computer: Pick<ClaudeComputer, 'follow'>
  clock: Clock
  run: ClaudeRun
  isWanted: () => boolean
  /** The computer tells something of a turn for the first time. */
  onTurn: () => void
}

/** Follows what runs in a session to its end: "nothing" when no turn does, "unknown" when nobody can tell. */
export async function followTurn(
  id: string,
  { computer, clock, run, isWanted, onTurn }: Parts,
): Promise<'nothing' | 'turn' | 'unknown'> {
  const since = clock.now()
  let isHeard = false
  let isOver = false
  const hear = (event: unknown) => {
    if (isOver || !isWanted()) return
    if (!isHeard) {
      isHeard = true
      run.resume()
      onTurn()
    }
    run.take(event)
  }
  try {
    await computer.follow(id, hear)
  } catch (error) {
    const isSilent = clock.now() - since >= runInactivityTimeoutMs
    const mayGoOn = isHeard || run.snapshot().request !== undefined
    if (isUnconfirmed(error) && (mayGoOn || !isSilent)) return 'unknown'
  } finally {
    isOver = true
  }
  return isHeard ? 'turn' : 'nothing'
}
