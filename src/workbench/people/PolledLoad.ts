import type { Clock } from '#platform/clock.ts'

interface Surroundings {
  clock: Clock
  isHidden: () => boolean
}

const pauseMs = 350

/** Loads one at a time: whoever asks during a run gets one more, a little after it. */
export class PolledLoad {
  #isRunning = false
  #isWanted = false
  #cancelNext = () => {}
  #beatMs: number | undefined
  #endBeat = () => {}

  constructor(
    private readonly load: () => Promise<unknown>,
    private readonly surroundings: Surroundings,
  ) {}

  /** The load tells its failures itself. */
  ask = async () => {
    this.#isWanted = true
    if (this.#isRunning) return
    this.#cancelNext()
    this.#isWanted = false
    this.#isRunning = true
    try {
      await this.load()
    } finally {
      this.#isRunning = false
      if (this.#isWanted) this.#cancelNext = this.surroundings.clock.after(pauseMs, () => void this.ask())
    }
  }

  /** Asks again and again while the page is in sight; without a time no more. */
  every(ms: number | undefined) {
    if (ms === this.#beatMs) return
    this.#endBeat()
    this.#beatMs = ms
    const { clock, isHidden } = this.surroundings
    this.#endBeat = ms ? clock.every(ms, () => isHidden() || void this.ask()) : () => {}
  }

  stop() {
    this.#isWanted = false
    this.#cancelNext()
    this.every(undefined)
  }
}
