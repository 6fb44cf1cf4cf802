import type { Clock } from '#platform/clock.ts'
import { nextMediaExpiry } from '#shared/im/mediaExpiry.ts'
import { Store } from '#shared/Store.ts'

/** Tells a new time only when media of a watched message have expired, or the user comes back to the app. */
export class MediaClock extends Store<{ now: number }> {
  #messages: readonly object[] = []
  /** Looking into a message takes long, and it never changes. */
  #expiries = new WeakMap<object, number>()
  #disarm = () => {}

  constructor(private readonly clock: Clock) {
    super({ now: clock.now() })
  }

  watch = (messages: readonly object[]) => {
    this.#messages = messages
    this.#arm()
  }

  tick = () => {
    this.change({ now: this.clock.now() })
    this.#arm()
  }

  end = () => this.#disarm()

  #arm() {
    this.#disarm()
    const now = this.clock.now()
    let next = Number.POSITIVE_INFINITY
    for (const message of this.#messages) next = Math.min(next, this.#expiryOf(message, now))
    if (next < Number.POSITIVE_INFINITY) this.#disarm = this.clock.after(next - now, this.tick)
  }

  #expiryOf(message: object, now: number) {
    const known = this.#expiries.get(message)
    if (known !== undefined && known > now) return known
    const expiry = nextMediaExpiry(message, now) ?? Number.POSITIVE_INFINITY
    this.#expiries.set(message, expiry)
    return expiry
  }
}
