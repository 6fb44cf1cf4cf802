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
/** Who writes so soon is only finishing what they were at. */
const soonMs = 2000

interface Services {
  clock: Clock
  /** Nothing while nobody is signed in. */
  signIn(): string | undefined
  isCurrentRecipient(recipient: string): Promise<boolean>
  isHostKnown(device: string): boolean
  open(route: string): void
}

/** Opens the place that a notification asked for, once its account is signed in and its computer listed. */
export class WaitingRoute {
  #busy = false
  /** Something has changed while it was busy, such as the line that came back. */
  #isDue = false
  #ended = false
  #seen: PendingPushRoute | undefined
  #seenAt = 0
  #waitingSince: number | undefined
  #wroteAt = 0
  #cancelRetry = () => {}

  constructor(private readonly services: Services) {}

  end() {
    this.#ended = true
    this.#cancelRetry()
  }

  userWrites = () => {
    this.#wroteAt = this.services.clock.now()
  }

  drain = async () => {
    const pending = pendingIosPushRoute()
    this.#isDue = this.#busy
    if (!pending || this.#busy || this.#ended) return
    if (pending !== this.#seen) {
      this.#seen = pending
      this.#seenAt = this.services.clock.now()
      this.#waitingSince = undefined
    }
    const signIn = this.services.signIn()
    if (!signIn) return
    this.#busy = true
    try {
      if (pending.recipient && !(await this.services.isCurrentRecipient(pending.recipient))) return
      const isWanted = !this.#ended && pendingIosPushRoute() === pending && this.services.signIn() === signIn
      if (isWanted) this.#open(pending)
    } catch {
      if (pendingIosPushRoute() === pending) this.#retry(failureRetryMs)
    } finally {
      this.#busy = false
      const next = pendingIosPushRoute()
      if (next && (next !== pending || this.#isDue)) queueMicrotask(() => void this.drain())
    }
  }

  #open(pending: PendingPushRoute) {
    // Whoever has turned to writing isn't taken away from that to a place that they asked for a while ago.
    if (this.#wroteAt - this.#seenAt > soonMs) return clearPendingIosPushRoute(pending)
    const { clock, isHostKnown, open } = this.services
    const encoded = hostOfRoute(pending.route)
    const host = decoded(encoded)
    if (host !== undefined && !isHostKnown(host)) {
      this.#waitingSince ??= clock.now()
      if (clock.now() - this.#waitingSince < hostPatienceMs) return this.#retry(hostRetryMs)
    }
    clearPendingIosPushRoute(pending)
    this.#waitingSince = undefined
    if (encoded === undefined || host !== undefined) open(pending.route)
  }

  #retry(ms: number) {
    this.#cancelRetry()
    if (!this.#ended) this.#cancelRetry = this.services.clock.after(ms, () => void this.drain())
  }
}
