import { Store } from '#shared/Store.ts'

/** Elements of the page that something which floats over it has to know of. */
export class KnownElements extends Store<{ elements: readonly Element[] }> {
  constructor() {
    super({ elements: [] })
  }

  add = (element: Element) => {
    this.change({ elements: [...this.snapshot().elements, element] })
    return () => this.change({ elements: this.snapshot().elements.filter((other) => other !== element) })
  }
}

/** Composers, tab bars and other controls at the foot of pages, those of hidden pages too. */
export const bottomBars = new KnownElements()

/** What floats stands above the element, at the foot of a page: `<div ref={bottomBar}>`. */
export const bottomBar = (element: Element | null) => (element ? bottomBars.add(element) : undefined)
