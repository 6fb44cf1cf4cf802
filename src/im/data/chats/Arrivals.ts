import type { Clock } from '#platform/clock.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { lateMs } from '#shared/sync/late.ts'

interface Arrival {
  seq: number
  at: number
  /** Only the list can tell the rest. */
  isWanted: boolean
}

/** How far chats go whose newest messages the list may not show yet. */
export class Arrivals {
  readonly #chats = new Map<string, Arrival>()

  constructor(private readonly clock: Clock) {}

  has = (conv: string) => this.#chats.has(conv)

  note(conv: string, seq: number, isWanted = this.#chats.get(conv)?.isWanted ?? false) {
    this.#chats.set(conv, { seq, at: this.clock.now(), isWanted })
  }

  /** Forgets the messages that a list shows. The answer is how soon others call for the next one, if they do. */
  follow(rows: readonly ImConversation[]): number {
    if (this.#chats.size === 0) return Number.POSITIVE_INFINITY
    const ends = new Map(rows.map(({ id, lastSeq }) => [id, lastSeq]))
    let inMs = Number.POSITIVE_INFINITY
    for (const [conv, { at, isWanted, seq }] of this.#chats) {
      const waitedMs = this.clock.now() - at
      if (seq <= (ends.get(conv) ?? 0) || waitedMs >= lateMs) this.#chats.delete(conv)
      else if (isWanted) inMs = Math.min(inMs, waitedMs / 2)
    }
    return inMs
  }
}
