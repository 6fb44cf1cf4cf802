import { type Clock, inTime } from '#platform/clock.ts'
import type { MessagingController } from '../../SignIn.ts'

/** As long as a text waits for the relay. */
const patienceMs = 30_000

/** Knows whether the line was cut meanwhile, so that what failed is worth another try. */
export class RelayLine {
  #wasCut: boolean
  readonly stop: () => void

  constructor(
    private readonly ctl: Pick<MessagingController, 'imStatus' | 'onImStatus'>,
    private readonly clock: Clock,
  ) {
    this.#wasCut = ctl.imStatus !== 'online'
    this.stop = ctl.onImStatus((status) => {
      this.#wasCut ||= status !== 'online'
    })
  }

  /** True as soon as a line that was cut is back; false when it wasn't, stays away for too long, or nobody waits any more. */
  async isBack(signal: AbortSignal): Promise<boolean> {
    if (!this.#wasCut) return false
    let stop = () => {}
    const back = new Promise<boolean>((resolve) => {
      const look = () => {
        if (signal.aborted || this.ctl.imStatus === 'online') resolve(!signal.aborted)
      }
      stop = this.ctl.onImStatus(look)
      signal.addEventListener('abort', look)
      look()
    })
    const isBack = await inTime(this.clock, patienceMs, back, false)
    stop()
    this.#wasCut = false
    return isBack
  }
}
