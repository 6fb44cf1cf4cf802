/** A change to one sentence and its translation. */
export interface CaptionLine {
  id: string
  original?: string
  translation?: string
  /** The translation is as it will stay. */
  final?: boolean
}

/** Sentences are heard, and translated, in the same order: the n-th translation belongs to the n-th sentence. */
export class Captions {
  #sentence = 0
  #translation = 0
  /** Whether there was anything to be spoken. */
  hasTranslation = false

  read(event: unknown, text: unknown): CaptionLine | undefined {
    if (typeof text !== 'string') return undefined
    switch (event) {
      case 650:
      case 651:
        return text ? { id: String(this.#sentence), original: text } : undefined
      case 652: {
        const id = String(this.#sentence++)
        return text ? { id, original: text } : undefined
      }
      case 653:
      case 654:
        return text ? this.#translated({ translation: text, final: false }) : undefined
      case 655: {
        const line = this.#translated(text ? { translation: text, final: true } : { final: true })
        this.#translation++
        return line
      }
    }
  }

  #translated(change: Omit<CaptionLine, 'id'>): CaptionLine {
    if (change.translation) this.hasTranslation = true
    return { id: String(this.#translation), ...change }
  }
}
