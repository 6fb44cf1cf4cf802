import { Store } from '#shared/Store.ts'
import type { Size } from './scene.ts'

/** How large an element is before anything turns it. */
export class ElementSize extends Store<Size> {
  #element: HTMLElement | undefined

  constructor() {
    super({ width: 1, height: 1 })
  }

  /** To be given as the element's `ref`. */
  readonly follow = (element: HTMLElement) => {
    this.#element = element
    const observer = new ResizeObserver(() => this.look())
    observer.observe(element)
    return () => observer.disconnect()
  }

  look() {
    if (!this.#element) return
    const { offsetWidth: width, offsetHeight: height } = this.#element
    this.change({ width, height })
  }
}
