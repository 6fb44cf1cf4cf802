import type { Clock } from '#platform/clock.ts'

const mostMessages = 200
const longestMs = 1000
const spanMs = 5000

/**
 * Knows when a foreign page talks so much that the phone no longer gets to anything else, not even to closing it. Be it
 * in many messages: each that comes while nothing is awaited asks for a turn of the phone's own, and in a flood that
 * turn doesn't come. Or in huge ones, which take long to read.
 */
export class Flood {
  #isAwaited = false
  #since = 0
  #messages = 0
  #spanStart = 0
  #readingMs = 0

  constructor(
    private readonly drowning: () => void,
    private readonly clock: Pick<Clock, 'after'>,
    private readonly steady: Pick<Clock, 'now'>,
  ) {}

  /** The page has said something, whatever it was. */
  heard = (event: { readonly data: unknown }) => {
    const start = this.steady.now()
    // Only now is it unpacked.
    void event.data
    const now = this.steady.now()
    if (start - this.#spanStart > spanMs) {
      this.#spanStart = start
      this.#readingMs = 0
    }
    this.#readingMs += now - start
    if (!this.#isAwaited) {
      this.#isAwaited = true
      this.#since = start
      this.#messages = 0
      this.clock.after(0, () => {
        this.#isAwaited = false
      })
    }
    const isEndless = ++this.#messages > mostMessages && now - this.#since > longestMs
    if (isEndless || this.#readingMs > longestMs) this.drowning()
  }
}
