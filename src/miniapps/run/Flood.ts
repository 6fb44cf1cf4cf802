import type { Clock } from '#platform/clock.ts'

const mostMessages = 200
const longestMs = 1000

/**
 * Knows when an app talks so much that the phone no longer gets to anything else, not even to closing it. Each message
 * that comes while nothing is awaited asks for a turn of the phone's own; in a flood that turn doesn't come.
 */
export class Flood {
  #isAwaited = false
  #since = 0
  #messages = 0

  constructor(
    private readonly drowning: () => void,
    private readonly clock: Pick<Clock, 'after'>,
    private readonly steady: Pick<Clock, 'now'>,
  ) {}

  /** The app has said something, whatever it was. */
  heard = () => {
    if (!this.#isAwaited) {
      this.#isAwaited = true
      this.#since = this.steady.now()
      this.#messages = 0
      this.clock.after(0, () => {
        this.#isAwaited = false
      })
    }
    if (++this.#messages > mostMessages && this.steady.now() - this.#since > longestMs) this.drowning()
  }
}
