import type { WebSocket } from 'ws'
import type { Account } from '../core/account.ts'
import type { Clock } from '../core/clock.ts'
import { stateOf } from '../core/stateOf.ts'
import type { RegionId } from './relay.ts'

export type Frame = { t: string } & Record<string, unknown>

/** How badly the relay's sockets serve an account just now. Times are in milliseconds since the epoch. */
interface Disturbance {
  /** Until then, everything that the relay would send is lost. */
  silentUntil: number
  /** Until then, everything that phones send is lost. */
  deafUntil: number
  /** Each frame arrives twice. */
  stutters: boolean
  /** By how much each frame to the phone is late. */
  delay: number
  /** Until then, new sockets are broken off at once. */
  downUntil: number
}

export const disturbanceOf = stateOf(
  (_: Account): Disturbance => ({ silentUntil: 0, deafUntil: 0, stutters: false, delay: 0, downUntil: 0 }),
)

/** One phone's socket. */
export class Phone {
  #sent = Promise.resolve()

  constructor(
    readonly account: Account,
    readonly region: RegionId,
    readonly token: string,
    private readonly socket: WebSocket,
    private readonly clock: Clock,
  ) {}

  /** Frames arrive in their order, or not at all while the account's link is silent. */
  send(frame: Frame) {
    const { silentUntil, stutters, delay } = disturbanceOf(this.account)
    if (this.clock.now() < silentUntil) return
    const text = JSON.stringify(frame)
    const dueAt = this.clock.now() + delay
    this.#sent = this.#sent.then(async () => {
      const rest = dueAt - this.clock.now()
      if (rest > 0) await new Promise((resolve) => setTimeout(resolve, rest))
      if (this.socket.readyState !== this.socket.OPEN) return
      for (const copy of stutters ? [text, text] : [text]) this.socket.send(copy)
    })
  }

  /** Breaks the link off, as a lost network does. */
  cut() {
    this.socket.terminate()
  }

  /** Says why the phone is no longer wanted, then closes. */
  signOut(code: 'auth' | 'password_changed') {
    this.send({ t: 'error', code })
    this.#sent = this.#sent.then(() => this.socket.close())
  }
}
