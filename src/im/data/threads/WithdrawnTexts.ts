import type { Clock } from '#platform/clock.ts'
import type { ImMessage } from '#shared/im/messages.ts'

const editableMs = 120_000

/** The user's own texts that were withdrawn a moment ago, so that they can be written anew. */
export class WithdrawnTexts {
  readonly #texts = new Map<number, { text: string; at: number }>()

  constructor(private readonly clock: Clock) {}

  at(seq: number) {
    this.#dropOld()
    return this.#texts.get(seq)?.text
  }

  /** Remembers what a page of messages is about to withdraw. */
  note(rows: readonly ImMessage[], ownTextAt: (seq: number) => string) {
    for (const { body, seq, type } of rows) {
      if (type !== 'revoke' && type !== 'revoked') continue
      const place = type === 'revoke' ? Number(body) : seq
      const text = ownTextAt(place)
      if (!text) continue
      this.#dropOld()
      this.#texts.set(place, { text, at: this.clock.now() })
    }
  }

  #dropOld() {
    for (const [seq, { at }] of this.#texts) if (this.clock.now() - at >= editableMs) this.#texts.delete(seq)
  }
}
