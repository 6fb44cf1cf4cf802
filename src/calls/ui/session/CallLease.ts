import type { Clock } from '#platform/clock.ts'
import { isLinkDownError } from '#relay/errors.ts'
import type { Computer } from '#relay/hosts/computerOf.ts'
import type { World } from '#shared/hosts/sessionIds.ts'

const renewEveryMs = 20_000
const answerMs = 20_000

interface LeasedCall {
  sessionId: string
  callId: string
  world?: World
}

/** Has the computer keep a session for a call: its results are spoken, and nobody moves it away. */
export class CallLease {
  #begun: Promise<unknown> = Promise.resolve()
  #stopRenewing: (() => void) | undefined
  #isRenewing = false
  #isDelivering = false
  #isOver = false

  constructor(
    private readonly computer: Pick<Computer, 'command'>,
    private readonly call: LeasedCall,
    private readonly clock: Clock,
    private readonly onLost: () => void,
  ) {}

  begin() {
    this.#begun = this.#ask('begin')
    return this.#begun
  }

  keepAlive() {
    if (!this.#isOver) this.#stopRenewing ??= this.clock.every(renewEveryMs, () => void this.#renew())
  }

  /** From now on the session gets the requests of the call as messages. */
  deliver() {
    if (this.#isDelivering) return
    this.#isDelivering = true
    void this.#renew()
  }

  async #renew() {
    if (this.#isRenewing || this.#isOver) return
    this.#isRenewing = true
    const renewal = () => this.#ask('heartbeat', this.#isDelivering ? { delivery: true } : {})
    try {
      await renewal().catch((error: unknown) => {
        // The phone's link to the relay is soon back, and the call itself has a line of its own.
        if (this.#isOver || !isLinkDownError(error)) throw error
        return renewal()
      })
    } catch {
      if (!this.#isOver) this.onLost()
    } finally {
      this.#isRenewing = false
    }
  }

  /** Whoever saves the call keeps the lease from now on, and ends it. */
  handOver() {
    this.#isOver = true
    this.#stopRenewing?.()
  }

  /** There is nothing to save. */
  async end() {
    if (this.#isOver) return
    this.handOver()
    await this.#begun.catch(() => {})
    // A computer that can't be told gives the call up by itself.
    await this.#ask('end').catch(() => {})
  }

  #ask = (action: 'begin' | 'heartbeat' | 'end', more: object = {}) =>
    this.computer.command('call.lease', { action, ...this.call, ...more }, answerMs)
}
