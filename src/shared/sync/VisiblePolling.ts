import { type Clock, systemClock } from '#platform/clock.ts'

interface Surroundings {
  clock?: Clock
  isHidden?: () => boolean
}

/**
 * Runs something again and again, each time so long after the last run has finished. While the page is hidden it
 * rests, until `look` is called on its return.
 */
export class VisiblePolling {
  readonly #clock: Clock
  readonly #isHidden: () => boolean
  #cancelTimer = () => {}
  #running = false
  #stopped = true

  constructor(
    private readonly run: () => unknown,
    private intervalMs = 15_000,
    { clock = systemClock, isHidden = () => document.visibilityState === 'hidden' }: Surroundings = {},
  ) {
    this.#clock = clock
    this.#isHidden = isHidden
  }

  start() {
    this.#stopped = false
    void this.look()
  }

  stop() {
    this.#stopped = true
    this.#cancelTimer()
  }

  setInterval(ms: number) {
    if (ms === this.intervalMs) return
    this.intervalMs = ms
    if (!this.#stopped && !this.#running) this.#schedule()
  }

  look = async () => {
    if (this.#stopped || this.#running || this.#isHidden()) return
    this.#cancelTimer()
    this.#running = true
    try {
      await this.run()
    } catch {
    } finally {
      this.#running = false
    }
    if (!this.#stopped) this.#schedule()
  }

  #schedule() {
    this.#cancelTimer()
    this.#cancelTimer = this.#clock.after(this.intervalMs, () => void this.look())
  }
}
