import { inTime } from '#platform/clock.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import type { MessagingController } from '../../MessagingSignIn.ts'
import type { Surroundings } from '../../surroundings.ts'

/** As long as a text waits for the relay. */
const patienceMs = 30_000

interface Parts {
  ctl: Pick<MessagingController, 'imStatus' | 'onImStatus'>
  surroundings: Pick<Surroundings, 'clock' | 'network'>
}

/** Knows whether the line to the relay was cut meanwhile, so that what failed is worth another try. */
export class RelayLine {
  #wasCut = false
  readonly stop: () => void

  constructor(private readonly parts: Parts) {
    const look = () => {
      this.#wasCut ||= !this.#isOpen
    }
    look()
    this.stop = this.#watch(look)
  }

  get #isOpen() {
    const { ctl, surroundings } = this.parts
    // A phone that no computer has approved yet is linked all the same.
    return isLinked(ctl.imStatus) && !surroundings.network.isDown()
  }

  #watch(listener: () => void) {
    const { ctl, surroundings } = this.parts
    const stops = [ctl.onImStatus(listener), surroundings.network.onChange(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** True as soon as a line that was cut is back; false when it wasn't, stays away for too long, or nobody waits any more. */
  async isBack(signal: AbortSignal): Promise<boolean> {
    if (!this.#wasCut) return false
    let stop = () => {}
    const back = new Promise<boolean>((resolve) => {
      const look = () => {
        if (signal.aborted || this.#isOpen) resolve(!signal.aborted)
      }
      stop = this.#watch(look)
      signal.addEventListener('abort', look)
      look()
    })
    const isBack = await inTime(this.parts.surroundings.clock, patienceMs, back, false)
    stop()
    this.#wasCut = false
    return isBack
  }
}
