/*
 * Turns each chat message into a promise that resolves with an outcome. imSend registers a waiting
 * entry under the message id and then sends; an answer, a timeout, a failed send or a lost
 * connection settles it. Whichever comes first removes the entry, so later ones find nothing.
 */
import type { Clock } from '#platform/clock.ts'
import type { RelaySocket } from '../adapters.ts'
import type { ImSendArgs, RelayFrame } from './frames.ts'
import type { RelayConnection } from './RelayConnection.ts'

const imSendTimeoutMs = 2500
const shortestWaitMs = 1000
const longestWaitMs = 10_000

export type ImSendResult =
  | { kind: 'ack'; conv: unknown; seq: unknown; at: unknown }
  | { kind: 'err'; error: string; retryable: boolean; code?: string }
  /** No answer came; while the same socket is open the message may still arrive. */
  | { kind: 'undelivered'; wsOpen: boolean }

/**
 * What one unanswered message holds: the way to end its promise, and the way to stop its timer.
 */
interface Waiting {
  resolve(result: ImSendResult): void
  disarm(): void
}

/** Chat messages offered to the relay over the socket, until it says what became of them. */
export class ImSends {
  readonly #imPending = new Map<string, Waiting>()

  constructor(
    private readonly connection: Pick<RelayConnection, 'socket' | 'isOpen' | 'sendNow'>,
    private readonly clock: Clock,
  ) {}

  imSend(args: ImSendArgs, { timeoutMs = imSendTimeoutMs }: { timeoutMs?: number } = {}) {
    return new Promise<ImSendResult>((resolve) => {
      if (!this.connection.isOpen) return resolve({ kind: 'undelivered', wsOpen: false })
      const id = String(args.id ?? '')
      if (!id) return resolve({ kind: 'err', error: '缺少消息 id', retryable: false })
      // The socket is remembered because another may be in its place when the time is up; wsOpen
      // is then false even if the new one is open.
      const { socket } = this.connection
      // Keeps the wait between one and ten seconds: 200 becomes 1000, 60000 becomes 10000, and an
      // omitted value stays 2500.
      const wait = Math.min(Math.max(shortestWaitMs, timeoutMs), longestWaitMs)
      const disarm = this.clock.after(wait, () => {
        this.#imPending.delete(id)
        resolve({ kind: 'undelivered', wsOpen: this.#isStillOpen(socket) })
      })
      // Registered before sending, because the catch below settles through this entry; without it
      // the promise would hang until the timeout.
      this.#imPending.set(id, { resolve, disarm })
      try {
        this.connection.sendNow({ t: 'im-send', id, args })
      } catch {
        this.settleImSend(id, { kind: 'undelivered', wsOpen: false })
      }
    })
  }

  #isStillOpen = (socket: RelaySocket | undefined) =>
    socket === this.connection.socket && this.connection.isOpen

  /** Takes the relay's word on a message; one that nobody waits for any more changes nothing. */
  answered({ t, id, conv, seq, at, error, retryable, code }: RelayFrame) {
    // Whatever isn't an im-ack counts as an error, and retryable is true just for a literal true.
    this.settleImSend(
      String(id),
      t === 'im-ack'
        ? { kind: 'ack', conv, seq, at }
        : {
            kind: 'err',
            error: String(error ?? ''),
            retryable: retryable === true,
            ...(typeof code === 'string' && code && { code }),
          },
    )
  }

  settleImSend(id: string, result: ImSendResult) {
    const waiting = this.#imPending.get(id)
    if (!waiting) return
    this.#imPending.delete(id)
    waiting.disarm()
    waiting.resolve(result)
  }

  failImPending() {
    // Walks a copy of the keys, since settling deletes from the map.
    for (const id of [...this.#imPending.keys()]) {
      this.settleImSend(id, { kind: 'undelivered', wsOpen: false })
    }
  }
}
