import { Store } from '#shared/Store.ts'

/** Knows whether somebody speaks to one listener alone, as into a voice message: no other one is meant then. */
class Asides extends Store<{ isSpeaking: boolean }> {
  readonly #spokenTo = new Set<object>()

  constructor() {
    super({ isSpeaking: false })
  }

  tell(listener: object, isSpokenTo: boolean) {
    if (isSpokenTo) this.#spokenTo.add(listener)
    else this.#spokenTo.delete(listener)
    this.change({ isSpeaking: this.#spokenTo.size > 0 })
  }
}

export const asides = new Asides()
