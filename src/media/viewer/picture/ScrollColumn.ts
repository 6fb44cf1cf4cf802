/*
 * Gives the zoom code a scroll position and a switch for scrolling, whether or not an element is
 * attached.
 */
import type { Column } from '../gestures/LongPictureZoom.ts'

/** The scrolling part of a pane, for a long picture. */
export class ScrollColumn implements Column {
  #element: HTMLElement | null = null
  #scrolls = true

  attach = (element: HTMLElement | null) => {
    this.#element = element
  }

  get scrolls() {
    return this.#scrolls
  }

  set scrolls(scrolls) {
    this.#scrolls = scrolls
    this.#element?.toggleAttribute('data-lifted', !scrolls)
  }

  get scrollTop() {
    return this.#element?.scrollTop ?? 0
  }

  set scrollTop(top) {
    // Without an element the value is lost, and reading gives 0.
    if (this.#element) this.#element.scrollTop = top
  }
}
