import { type Clock, sleep } from '#platform/clock.ts'
import type { ImSendResult } from '#relay/socket/ImSends.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { isPassing, isUncertain } from '#shared/isUncertain.ts'
import type { QueuedArgs } from './queuedMessages.ts'

/** Where the relay has put a message. */
export interface SendAck {
  conv: string
  seq: number
  at: number
  /** What has become of the parts of a message to an assistant. */
  messages?: readonly ImMessage[]
}

export type HttpSendResult = { ack: SendAck } | { error: string; status?: number }

export type Delivery =
  | { kind: 'settled'; ack: SendAck }
  | { kind: 'failed'; error: string }
  /** Nothing is decided: it is to be sent again later. */
  | { kind: 'stay' }

interface Roads {
  clock: Clock
  wsSend(args: QueuedArgs): Promise<ImSendResult>
  httpSend(args: QueuedArgs, signal: AbortSignal): Promise<HttpSendResult>
}

const httpJoinsAfterMs = 700
const sendRetryDelaysMs = [700, 1400]
const socketRestMs = 6 * 3_600_000

const stay: Delivery = { kind: 'stay' }

/**
 * Brings a message to the relay: over the socket, and over HTTP too when the socket takes long. The relay knows the
 * message by its id, so that it never counts twice.
 */
export class Courier {
  /** Since when the socket is known to leave messages unanswered. */
  #deafSince = Number.NEGATIVE_INFINITY

  constructor(private readonly roads: Roads) {}

  /** The link is new: its socket gets another chance. */
  socketReturned() {
    this.#deafSince = Number.NEGATIVE_INFINITY
  }

  /** No further try begins once the message isn't wanted: it was deleted, or is too old. `signal` ends also one under way. */
  async deliver(args: QueuedArgs, signal: AbortSignal, isWanted: () => boolean): Promise<Delivery> {
    const { clock, httpSend, wsSend } = this.roads
    if (args.privateDelivery || clock.now() - this.#deafSince < socketRestMs)
      return this.#overHttp(args, signal, isWanted)
    const overSocket = wsSend(args)
    let disarm = () => {}
    const overHttp = new Promise<HttpSendResult>((resolve) => {
      disarm = clock.after(httpJoinsAfterMs, () => isWanted() && resolve(httpSend(args, signal)))
    })
    const first = await Promise.race([overSocket, overHttp])
    disarm()
    if ('ack' in first) return { kind: 'settled', ack: first.ack }
    const answer = await overSocket
    if (answer.kind === 'undelivered') return this.#overHttp(args, signal, isWanted, answer.wsOpen)
    if (answer.kind === 'err') return answer.retryable ? stay : { kind: 'failed', error: answer.error }
    this.socketReturned()
    return { kind: 'settled', ack: readAck(answer) }
  }

  async #overHttp(
    args: QueuedArgs,
    signal: AbortSignal,
    isWanted: () => boolean,
    wasSocketOpen = false,
  ): Promise<Delivery> {
    for (let attempt = 0; isWanted(); attempt++) {
      const result = await this.roads.httpSend(args, signal)
      if ('ack' in result) {
        if (wasSocketOpen) this.#deafSince = this.roads.clock.now()
        return { kind: 'settled', ack: result.ack }
      }
      if (!isPassing(result)) return { kind: 'failed', error: result.error }
      if (!isUncertain(result)) return stay
      const delay = sendRetryDelaysMs[attempt]
      if (delay === undefined) return stay
      await sleep(delay, this.roads.clock)
    }
    return stay
  }
}

export const readAck = ({ conv, seq, at }: Record<string, unknown>): SendAck => ({
  conv: typeof conv === 'string' ? conv : '',
  seq: Number(seq) || 0,
  at: Number(at) || 0,
})
