import { KnownElements } from './KnownElements.ts'

/** Buttons that nothing which floats over the pages may cover. */
export const keptFree = new KnownElements()

/** What floats makes room for the element: `<div ref={keepFree}>`. */
export const keepFree = (element: Element | null) => (element ? keptFree.add(element) : undefined)
