import type { Size } from '../gestures/zoom.ts'

const most = 32

/** A data URL can be megabytes long: its length and its end tell it from others. */
const keyOf = (url: string) => (url.length > 1000 ? `${url.length}:${url.slice(-200)}` : url)

/** The sizes of pictures seen lately, so that a long one opens as such. */
export class NaturalSizes {
  readonly #sizes = new Map<string, Size>()

  read = (url: string): Size | undefined => this.#sizes.get(keyOf(url))

  /** Tells whether that was news. */
  record(url: string, { width, height }: Size) {
    const key = keyOf(url)
    const known = this.#sizes.get(key)
    if (!url || !(width > 0 && height > 0)) return false
    if (known?.width === width && known.height === height) return false
    this.#sizes.delete(key)
    this.#sizes.set(key, { width, height })
    if (this.#sizes.size > most) this.#sizes.delete(this.#sizes.keys().next().value!)
    return true
  }

  clear = () => this.#sizes.clear()
}

export const imageNaturalSizeCache = new NaturalSizes()
