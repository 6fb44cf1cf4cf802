import { Store } from '#shared/Store.ts'

/** Buttons that nothing which floats over the pages may cover. */
class KeptFree extends Store<{ elements: readonly Element[] }> {
  constructor() {
    super({ elements: [] })
  }

  add = (element: Element) => {
    this.change({ elements: [...this.snapshot().elements, element] })
    return () => this.change({ elements: this.snapshot().elements.filter((other) => other !== element) })
  }
}

export const keptFree = new KeptFree()

/** What floats makes room for the element: `<div ref={keepFree}>`. */
export const keepFree = (element: Element | null) => (element ? keptFree.add(element) : undefined)
