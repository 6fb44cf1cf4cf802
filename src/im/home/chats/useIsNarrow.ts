import { type RefObject, useLayoutEffect, useState } from 'react'

/** Whether an element is less wide than that. */
export function useIsNarrow(place: RefObject<HTMLElement | null>, width: number) {
  const [isNarrow, setIsNarrow] = useState(false)
  useLayoutEffect(() => {
    const element = place.current
    if (!element) return
    const look = () => {
      // Out of sight it has no width.
      if (element.clientWidth) setIsNarrow(element.clientWidth < width)
    }
    look()
    const sizes = new ResizeObserver(look)
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [place, width])
  return isNarrow
}
