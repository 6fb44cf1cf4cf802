import { type RefObject, useContext, useEffect, useState } from 'react'
import { PaneActiveContext } from '#ui/layers/back.ts'

const marginPx = 240

/** Turns true once the element comes close to what is in sight. */
export function useNearView(element: RefObject<Element | null>) {
  const isPaneShown = useContext(PaneActiveContext)
  const [isNear, setIsNear] = useState(false)
  useEffect(() => {
    if (isNear || !isPaneShown || !element.current) return
    const margin = `${marginPx}px`
    const near = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) setIsNear(true)
      },
      // The list that scrolls counts as well as the window.
      { rootMargin: margin, ...({ scrollMargin: margin } as object) },
    )
    near.observe(element.current)
    return () => near.disconnect()
  }, [element, isNear, isPaneShown])
  return isNear
}
