import type { Surroundings } from '../surroundings.ts'

export const sendingTimeoutMs = 30_000
const shortestPauseMs = 2000
const longestPauseMs = 8000
/** A timer that fires so much later than it should has slept with the phone. */
const sleptMs = 3000

/**
 * How long a message is tried before it is said to have failed. Only time counts in which somebody sees the app run:
 * after a start or a return it begins anew.
 */
export class SendingTime {
  #begunAt: number

  constructor(private readonly parts: Pick<Surroundings, 'clock' | 'isHidden'>) {
    this.#begunAt = parts.clock.now()
  }

  begin = () => {
    this.#begunAt = this.parts.clock.now()
  }

  /** How much is left of what began then. */
  left(since: number) {
    const now = this.parts.clock.now()
    if (this.parts.isHidden()) return sendingTimeoutMs
    // A clock that was put back would give it hours.
    if (this.#begunAt > now) this.begin()
    return sendingTimeoutMs - (now - Math.max(since > now ? 0 : since, this.#begunAt))
  }

  after(ms: number, action: () => void) {
    const { clock } = this.parts
    const due = clock.now() + ms
    return clock.after(ms, () => {
      if (clock.now() - due > sleptMs) this.begin()
      action()
    })
  }

  /** Calls back when nothing is left; the answer cancels that. */
  whenOver(since: number, action: () => void) {
    let cancel = () => {}
    const look = () => {
      const left = this.left(since)
      if (left > 0) cancel = this.after(left, look)
      else action()
    }
    look()
    return () => cancel()
  }

  /** Waits, longer and longer, before the next try of what was last heard of then; false when there is to be none. */
  async pause(since: number, signal: AbortSignal) {
    const left = this.left(since)
    if (left <= 0 || signal.aborted) return false
    const waited = (this.parts.clock.now() - since) / 4
    const ms = Math.min(left, longestPauseMs, Math.max(shortestPauseMs, waited))
    await new Promise<void>((resolve) => {
      const end = () => {
        cancel()
        signal.removeEventListener('abort', end)
        resolve()
      }
      const cancel = this.after(ms, end)
      signal.addEventListener('abort', end)
    })
    return !signal.aborted
  }
}
