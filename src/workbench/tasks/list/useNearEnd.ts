import { type RefObject, useEffect, useEffectEvent } from 'react'

/** Marks the element in which a list of tasks scrolls. */
export const taskArea = { 'data-task-area': '' }

const marginPx = 160

/** Calls for more rows while the end of a list is in sight, or nearly. */
export function useNearEnd(end: RefObject<Element | null>, wantsMore: boolean, loadMore: () => void) {
  const load = useEffectEvent(loadMore)
  useEffect(() => {
    const element = end.current
    if (!wantsMore || !element) return
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) load()
      },
      { root: element.closest('[data-task-area]'), rootMargin: `${marginPx}px 0px` },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [end, wantsMore])
}
