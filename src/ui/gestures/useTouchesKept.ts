import { type RefObject, useEffect } from 'react'

/** The page below neither scrolls nor swipes while the element is dragged. */
export function useTouchesKept(target: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const element = target.current
    if (!element) return
    const ended = new AbortController()
    const keep = (event: Event) => event.stopPropagation()
    for (const name of ['touchstart', 'touchmove', 'touchend'])
      element.addEventListener(name, keep, { signal: ended.signal, passive: true })
    return () => ended.abort()
  }, [target])
}
