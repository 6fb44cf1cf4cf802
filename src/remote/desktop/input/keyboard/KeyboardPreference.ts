import { Store } from '#shared/Store.ts'

/** The phone's own keyboard with its input methods, or a drawn one with the keys of a computer. */
export type KeyboardMode = 'ime' | 'pc'

interface Preference {
  mode: KeyboardMode
  /** How high the phone's keyboard was last, and for which layout of the screen. */
  measured?: { layoutKey: string; height: number }
}

/** How somebody likes to type on one computer, for as long as they look at it. */
export class KeyboardPreference extends Store<Preference> {
  constructor() {
    super({ mode: 'pc' })
  }

  choose(mode: KeyboardMode) {
    this.change({ mode })
  }

  measure(layoutKey: string, height: number) {
    this.change({ measured: { layoutKey, height } })
  }
}
