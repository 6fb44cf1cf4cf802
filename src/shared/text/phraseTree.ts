/** Finds which of many phrases stands at a place in a text, in one walk along the text. */
export class PhraseTree {
  readonly #next = new Map<number, number>()
  readonly #ends = new Map<number, string>()

  constructor(phrases: Iterable<string>) {
    for (const phrase of phrases) {
      let node = 0
      for (let at = 0; at < phrase.length; at++) {
        const step = node * 0x10000 + phrase.charCodeAt(at)
        const next = this.#next.get(step) ?? this.#next.size + 1
        this.#next.set(step, next)
        node = next
      }
      this.#ends.set(node, phrase)
    }
  }

  /** The phrases that begin at the given place, shortest first. */
  *startingAt(text: string, start: number): Generator<string> {
    let node: number | undefined = 0
    for (let at = start; at < text.length; at++) {
      node = this.#next.get(node * 0x10000 + text.charCodeAt(at))
      if (node === undefined) return
      const phrase = this.#ends.get(node)
      if (phrase !== undefined) yield phrase
    }
  }
}
