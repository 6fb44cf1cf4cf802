/*
 * Sends 'begin' for a call at once and a heartbeat every 20 seconds until stop is called. The map
 * of timers doubles as the list of running leases, which makes start harmless to repeat.
 */
import type { Clock } from '#platform/clock.ts'
import type { CallSaveEntry } from './CallSaveEntry.ts'
import { saveErrorText } from './callSaveErrors.ts'
import { worldOf } from './callSaveState.ts'

const heartbeatMs = 20_000
const timeoutMs = 20_000

type Command = (
  entry: CallSaveEntry,
  method: string,
  params: Record<string, unknown>,
  timeoutMs: number,
) => Promise<unknown>

/** Keeps the computers waiting for the calls that are still to be saved. */
export class SaveLeases {
  readonly #ends = new Map<string, () => void>()

  constructor(
    private readonly clock: Clock,
    private readonly command: Command,
  ) {}

  start(entry: CallSaveEntry) {
    const { callId, sessionId } = entry
    if (this.#ends.has(callId)) return
    const lease = { sessionId, callId, phase: 'saving', ...worldOf(entry) }
    let problem: string | undefined
    const send = async (action: 'begin' | 'heartbeat') => {
      try {
        await this.command(entry, 'call.lease', { ...lease, action }, timeoutMs)
        // Clears only the text this lease has put there; an error set by the save itself stays.
        if (problem !== undefined && entry.lastError === problem) entry.lastError = undefined
        problem = undefined
      } catch (error) {
        // Stopped while the command was under way: the failure no longer matters and must not mark
        // the entry.
        if (!this.#ends.has(callId)) return
        // The computer may have lost the lease, so it is begun anew. Only if that fails too does
        // the user see a problem.
        if (action === 'heartbeat') return send('begin')
        problem = saveErrorText(error)
        entry.lastError = problem
      }
    }
    this.#ends.set(
      callId,
      this.clock.every(heartbeatMs, () => void send('heartbeat')),
    )
    void send('begin')
  }

  stop(callId: string) {
    this.#ends.get(callId)?.()
    this.#ends.delete(callId)
  }

  stopAllBut(callIds: readonly string[]) {
    for (const callId of [...this.#ends.keys()]) if (!callIds.includes(callId)) this.stop(callId)
  }
}
