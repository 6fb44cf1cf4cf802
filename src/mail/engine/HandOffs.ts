import type { Clock } from '#platform/clock.ts'
import { hexOf } from '#shared/hex.ts'

const limitMs = 20_000

export const newGrantToken = () => hexOf(crypto.getRandomValues(new Uint8Array(32)))

/** For whom a secret is meant, and for how long it is. */
interface Receiver {
  scope: string
  accountId: string
  isCurrent(): boolean
}

/**
 * Secrets on their way to the phone's mail plug-in, which fetches each of them once, with a ticket. As arguments of a
 * call they would stand in the system's logs.
 */
export class HandOffs {
  readonly #open = new Map<string, Receiver & { secret: object }>()

  constructor(private readonly clock: Clock) {}

  /** Makes a call during which the plug-in can fetch the secret. */
  async withProfileHandoff<Answer>(
    secret: object | undefined,
    receiver: Receiver,
    call: (ticket?: string) => Promise<Answer>,
  ): Promise<Answer> {
    if (!secret) return call()
    const ticket = newGrantToken()
    const drop = () => this.#open.delete(ticket)
    this.#open.set(ticket, { ...receiver, secret })
    const disarm = this.clock.after(limitMs, drop)
    try {
      return await call(ticket)
    } finally {
      disarm()
      drop()
    }
  }

  /** The secret, or null for a ticket that isn't good; either way the ticket is used. */
  take = (ticket: string, scope: string, accountId: string): object | null => {
    const offer = this.#open.get(ticket)
    this.#open.delete(ticket)
    const isMeant = offer?.scope === scope && offer.accountId === accountId && offer.isCurrent()
    return isMeant ? offer.secret : null
  }
}
