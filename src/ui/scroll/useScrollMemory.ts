import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { keyValue } from '#platform/keyValue.ts'
import { ScrollMemory } from './ScrollMemory.ts'

/** Keeps how far a list is scrolled, over starts of the app as well. Without a key nothing is kept. */
export function useScrollMemory(
  scroller: RefObject<HTMLElement | null>,
  active: boolean,
  key?: string,
  restore = true,
) {
  const [memory] = useState(() => new ScrollMemory(keyValue))
  useLayoutEffect(() => memory.follow({ element: scroller.current, active, key, restore }))
  useEffect(() => {
    if (!scroller.current) return
    // The first report of a list that was drawn at once tells nothing new, and may come after the user has scrolled.
    let isInSight = scroller.current.clientHeight > 0
    const sight = new IntersectionObserver(
      (entries) => {
        const wasInSight = isInSight
        isInSight = entries.at(-1)?.isIntersecting === true
        if (isInSight && !wasInSight) memory.seen()
      },
      { root: document },
    )
    sight.observe(scroller.current)
    return () => {
      sight.disconnect()
      memory.save()
    }
  }, [memory, scroller])
  return { onScroll: memory.scrolled, showTopForVisit: memory.showTopForVisit }
}
