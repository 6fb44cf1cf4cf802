/*
 * Takes the pending push route and opens it when sign-in, recipient and computer allow. A drain
 * that finds another one running returns at once; a failure or an unlisted computer schedules a
 * further drain through the clock. After end, nothing is opened or scheduled any more.
 */
import type { Clock } from '#platform/clock.ts'
import {
  clearPendingIosPushRoute,
  decoded,
  type PendingPushRoute,
  pendingIosPushRoute,
} from '#shared/pendingRoutes.ts'
import { hostOfRoute } from './places.ts'

const hostPatienceMs = 10_000
const hostRetryMs = 500
const failureRetryMs = 2000

interface Services {
  clock: Clock
  /** Nothing while nobody is signed in. */
  signIn(): string | undefined
  isCurrentRecipient(recipient: string): Promise<boolean>
  isHostKnown(device: string): boolean
  open(route: string): void
}

/** Opens the place that a notification asked for, once its account is signed in and its computer listed. */
export class PushRoutes {
  #busy = false
  #ended = false
  #seen: PendingPushRoute | undefined
  #waitingSince: number | undefined
  #cancelRetry = () => {}

  constructor(private readonly services: Services) {}

  end() {
    this.#ended = true
    this.#cancelRetry()
  }

  drain = async () => {
    const pending = pendingIosPushRoute()
    if (!pending || this.#busy || this.#ended) return
    if (pending !== this.#seen) this.#waitingSince = undefined
    this.#seen = pending
    const signIn = this.services.signIn()
    if (!signIn) return
    this.#busy = true
    try {
      if (pending.recipient && !(await this.services.isCurrentRecipient(pending.recipient))) return
      // During the await the shell may have ended, a newer route may have been queued or the
      // sign-in may have changed, so all three are checked again.
      const isWanted = !this.#ended && pendingIosPushRoute() === pending && this.services.signIn() === signIn
      if (isWanted) this.#open(pending)
    } catch {
      if (pendingIosPushRoute() === pending) this.#retry(failureRetryMs)
    } finally {
      this.#busy = false
      const next = pendingIosPushRoute()
      if (next && next !== pending) queueMicrotask(() => void this.drain())
    }
  }

  #open(pending: PendingPushRoute) {
    const { clock, isHostKnown, open } = this.services
    const encoded = hostOfRoute(pending.route)
    const host = decoded(encoded)
    if (host !== undefined && !isHostKnown(host)) {
      this.#waitingSince ??= clock.now()
      // The wait counts from the first miss: a look every 500 ms, until at 10 seconds the route is
      // opened without its computer.
      if (clock.now() - this.#waitingSince < hostPatienceMs) return this.#retry(hostRetryMs)
    }
    clearPendingIosPushRoute(pending)
    this.#waitingSince = undefined
    // A host that can't be decoded leaves encoded set and host undefined; such a route is cleared
    // but not opened.
    if (encoded === undefined || host !== undefined) open(pending.route)
  }

  #retry(ms: number) {
    this.#cancelRetry()
    if (!this.#ended) this.#cancelRetry = this.services.clock.after(ms, () => void this.drain())
  }
}
