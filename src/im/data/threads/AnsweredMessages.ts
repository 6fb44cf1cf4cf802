import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'
import type { PulledPage } from './pullSince.ts'

interface AnsweredView {
  /** By their place; null where the relay has none to show. */
  found: ReadonlyMap<number, ImMessage | null>
}

/** Messages that later ones answer, from before all that the phone has of a conversation. */
export class AnsweredMessages extends Store<AnsweredView> {
  readonly #asked = new Set<number>()

  constructor(
    private readonly pull: (range: { since: number; limit: number }) => Promise<PulledPage | undefined>,
  ) {
    super({ found: new Map() })
  }

  /** Asks for one, once; what had no answer can be asked for again. */
  look = async (seq: number) => {
    if (this.#asked.has(seq)) return
    this.#asked.add(seq)
    const page = await this.pull({ since: seq - 1, limit: 1 })
    if (!page) return void this.#asked.delete(seq)
    const message = page.messages.find((message) => message.seq === seq) ?? null
    this.change({ found: new Map(this.snapshot().found).set(seq, message) })
  }
}
