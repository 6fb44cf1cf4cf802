import type { Clock } from '#platform/clock.ts'
import { isUncertain } from '#shared/RequestKeys.ts'

const delaysMs = [2_000, 4_000, 8_000, 15_000, 30_000, 60_000]

interface Surroundings {
  clock: Clock
  onLinkRestored: (listener: () => void) => () => void
}

/** It may go better later: the sign-in is being renewed, or the relay wants a rest. */
export const isPassing = (answer: { status?: number }) =>
  isUncertain(answer) || answer.status === 401 || answer.status === 429

/** Tries something again after a failure: when the connection is back, and after ever longer pauses. */
export class Retry {
  #failures = 0
  #disarm: (() => void) | undefined

  constructor(
    private readonly action: () => void,
    private readonly surroundings: Surroundings,
  ) {}

  failed() {
    this.#disarm?.()
    const { clock, onLinkRestored } = this.surroundings
    const delay = delaysMs[Math.min(this.#failures++, delaysMs.length - 1)]!
    const stops = [onLinkRestored(this.#again), clock.after(delay, this.#again)]
    this.#disarm = () => {
      for (const stop of stops) stop()
    }
  }

  succeeded() {
    this.#failures = 0
    this.stop()
  }

  stop() {
    this.#disarm?.()
    this.#disarm = undefined
  }

  readonly #again = () => {
    this.stop()
    this.action()
  }
}
