import type { Clock } from '#platform/clock.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'
import { retryDelaysMs } from './CatchUpScheduler.ts'
import type { PulledPage } from './pullSince.ts'

interface AnsweredView {
  /** By their place; null where the relay has none to show. */
  found: ReadonlyMap<number, ImMessage | null>
}

/** Messages that later ones answer, from before all that the phone has of a conversation. */
export class AnsweredMessages extends Store<AnsweredView> {
  readonly #asked = new Set<number>()
  readonly #missed = new Set<number>()

  constructor(
    private readonly clock: Clock,
    private readonly pull: (range: { since: number; limit: number }) => Promise<PulledPage | undefined>,
  ) {
    super({ found: new Map() })
  }

  /** Asks for one, once; what had no answer is soon asked for again. */
  look = async (seq: number, tries = 0) => {
    if (this.#asked.has(seq)) return
    this.#asked.add(seq)
    const page = await this.pull({ since: seq - 1, limit: 1 })
    if (!page) {
      this.#asked.delete(seq)
      this.#missed.add(seq)
      const delay = retryDelaysMs[tries]
      if (delay) this.clock.after(delay, () => void this.look(seq, tries + 1))
      return
    }
    this.#missed.delete(seq)
    const message = page.messages.find((message) => message.seq === seq) ?? null
    this.change({ found: new Map(this.snapshot().found).set(seq, message) })
  }

  /** The relay answers again. */
  lookAgain() {
    for (const seq of this.#missed) void this.look(seq)
  }
}
