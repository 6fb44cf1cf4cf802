import { Store } from '#shared/Store.ts'

/** How high reaches what people write in along the lower edge of the workbench. */
class OrbFloor extends Store<{ height: number }> {
  readonly #elements = new Set<Element>()
  #sizes: ResizeObserver | undefined

  constructor() {
    super({ height: 0 })
  }

  add(element: Element) {
    this.#sizes ??= new ResizeObserver(this.#measure)
    this.#sizes.observe(element)
    this.#elements.add(element)
    return () => {
      this.#sizes?.unobserve(element)
      this.#elements.delete(element)
      this.#measure()
    }
  }

  #measure = () => {
    const heights = [...this.#elements].map(({ clientHeight }) => clientHeight)
    this.change({ height: Math.max(0, ...heights) })
  }
}

export const orbFloor = new OrbFloor()

/** The assistant's orb stays above the element: `<footer ref={keepOrbAbove}>`. */
export const keepOrbAbove = (element: Element | null) => (element ? orbFloor.add(element) : undefined)
