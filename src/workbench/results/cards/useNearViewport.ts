import { type RefObject, useEffect, useState } from 'react'

/** Marks an element that scrolls: what is in it counts as near while this many px lie between it and what is seen. */
export const nearArea = (marginPx: number) => ({ 'data-near-px': marginPx })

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
  const rootMargin = `${area?.getAttribute('data-near-px') ?? 0}px 0px`
  const observer = new IntersectionObserver(tell, { root: area, rootMargin })
  return { observer, told }
}

/** All that scrolls together shares one observer. */
function watchNearness(element: Element, tell: (isNear: boolean) => void) {
  const area = element.closest('[data-near-px]')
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
