import { type RefObject, useEffect, useState } from 'react'

/** Marks the element in which a list of results scrolls. */
export const resultsArea = { 'data-results-area': '' }

const marginPx = 240

interface Watch {
  observer: IntersectionObserver
  told: Map<Element, (isNear: boolean) => void>
}

const watches = new WeakMap<Element, Watch>()

function begin(area: Element | null) {
  const told: Watch['told'] = new Map()
  const tell = (entries: readonly IntersectionObserverEntry[]) => {
    for (const { isIntersecting, target } of entries) told.get(target)?.(isIntersecting)
  }
  const observer = new IntersectionObserver(tell, { root: area, rootMargin: `${marginPx}px 0px` })
  return { observer, told }
}

/** All cards of a list share one observer. */
function watchNearness(element: Element, tell: (isNear: boolean) => void) {
  const area = element.closest('[data-results-area]')
  const watch = (area && watches.get(area)) ?? begin(area)
  if (area) watches.set(area, watch)
  watch.told.set(element, tell)
  watch.observer.observe(element)
  return () => {
    watch.observer.unobserve(element)
    watch.told.delete(element)
    if (watch.told.size > 0) return
    watch.observer.disconnect()
    if (area && watches.get(area) === watch) watches.delete(area)
  }
}

/** Whether an element is in sight, or will be after a little scrolling. */
export function useNearViewport(element: RefObject<Element | null>) {
  const [isNear, setIsNear] = useState(false)
  useEffect(() => watchNearness(element.current!, setIsNear), [element])
  return isNear
}
