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
    const sight = new IntersectionObserver(
      (entries) => void (entries.some(({ isIntersecting }) => isIntersecting) && memory.seen()),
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
