import { onPageSeen } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'

interface Surroundings {
  clock?: Clock
  isHidden?: () => boolean
  onSeen?: typeof onPageSeen
}

/**
 * Runs something again and again, each time so long after the last run has finished. While the page is hidden it
 * rests, and goes on as soon as it is seen again.
 */
export class VisiblePolling {
  readonly #clock: Clock
  readonly #isHidden: () => boolean
  readonly #onSeen: typeof onPageSeen
  #cancelTimer = () => {}
  #stopListening = () => {}
  #running = false
  #stopped = true

  constructor(
    private readonly run: () => unknown,
    private intervalMs = 15_000,
    {
      clock = systemClock,
      isHidden = () => document.visibilityState === 'hidden',
      onSeen = onPageSeen,
    }: Surroundings = {},
  ) {
    this.#clock = clock
    this.#isHidden = isHidden
    this.#onSeen = onSeen
  }

  start() {
    this.stop()
    this.#stopped = false
    this.#stopListening = this.#onSeen(() => void this.look())
    void this.look()
  }

  stop() {
    this.#stopped = true
    this.#stopListening()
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
