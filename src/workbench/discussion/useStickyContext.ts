import { type RefObject, useLayoutEffect, useState } from 'react'

const scrolledPx = 6
const marginPx = 24
const passedWithoutDocumentPx = 120

/** Where somebody is who reads what a discussion is about. */
interface StickyContext {
  scrolled: boolean
  /** The document lies above the part in sight. */
  docPassed: boolean
}

const atTop: StickyContext = { scrolled: false, docPassed: false }

function placeIn(area: HTMLElement, document: HTMLElement | null): StickyContext {
  const { scrollTop } = area
  const scrolled = scrollTop > scrolledPx
  if (scrollTop <= marginPx) return { scrolled, docPassed: false }
  const [box, areaBox] = [document?.getBoundingClientRect(), area.getBoundingClientRect()]
  if (!box?.height || !areaBox.height) return { scrolled, docPassed: scrollTop > passedWithoutDocumentPx }
  const header = area.querySelector(':scope > header')?.getBoundingClientRect().height ?? 0
  return { scrolled, docPassed: box.bottom <= areaBox.top + header + marginPx }
}

/** Follows the scrolling of an area whose header sticks to its top; `resetKey` changes with what is in it. */
export function useStickyContext(
  area: RefObject<HTMLElement | null>,
  document: RefObject<HTMLElement | null>,
  resetKey: string,
): StickyContext {
  const [context, setContext] = useState(atTop)
  useLayoutEffect(() => {
    const element = area.current
    if (!element) return
    const measure = () => {
      const now = placeIn(element, document.current)
      setContext((before) =>
        before.scrolled === now.scrolled && before.docPassed === now.docPassed ? before : now,
      )
    }
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    if (document.current) sizes.observe(document.current)
    element.addEventListener('scroll', measure, { passive: true })
    return () => {
      sizes.disconnect()
      element.removeEventListener('scroll', measure)
    }
  }, [area, document, resetKey])
  return context
}
