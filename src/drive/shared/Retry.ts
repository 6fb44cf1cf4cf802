import type { Clock } from '#platform/clock.ts'

const delaysMs = [2_000, 4_000, 8_000, 15_000]

interface Surroundings {
  clock: Clock
  onLinkRestored: (listener: () => void) => () => void
}

/** Tries something again after a failure: when the connection is back, and after ever longer pauses. */
export class Retry {
  #failures = 0
  #disarm: (() => void) | undefined
  #unfollow: (() => void) | undefined

  constructor(
    private readonly action: () => void,
    private readonly surroundings: Surroundings,
  ) {}

  failed() {
    this.#disarm?.()
    const { clock, onLinkRestored } = this.surroundings
    this.#unfollow ??= onLinkRestored(this.#lineIsBack)
    const delay = delaysMs[Math.min(this.#failures++, delaysMs.length - 1)]!
    this.#disarm = clock.after(delay, this.#again)
  }

  /** It has succeeded, or nobody wants it any more. */
  end() {
    this.#failures = 0
    this.#disarm?.()
    this.#disarm = undefined
    this.#unfollow?.()
    this.#unfollow = undefined
  }

  /** How long it was away says nothing about how it is now, also for a try that began before. */
  readonly #lineIsBack = () => {
    this.#failures = 0
    if (this.#disarm) this.#again()
  }

  readonly #again = () => {
    this.#disarm?.()
    this.#disarm = undefined
    this.action()
  }
}
