/**
 * A single IntersectionObserver serves a whole viewport and passes each change to the listener
 * kept for that element; 350 px above and below already count as near.
 */
const reach = '350px 0px'

/** Tells elements of a viewport when they come near it and when they leave. */
export class NearViewport {
  readonly #listeners = new Map<Element, (isNear: boolean) => void>()
  readonly #sight: IntersectionObserver

  constructor(root: Element) {
    this.#sight = new IntersectionObserver(
      (entries) => {
        for (const { target, isIntersecting } of entries) this.#listeners.get(target)?.(isIntersecting)
      },
      { root, rootMargin: reach },
    )
  }

  /**
   * An element has one listener: watching it again replaces the first.
   */
  watch(element: Element, listener: (isNear: boolean) => void) {
    this.#listeners.set(element, listener)
    this.#sight.observe(element)
    return () => {
      this.#listeners.delete(element)
      this.#sight.unobserve(element)
    }
  }

  end() {
    this.#sight.disconnect()
  }
}
