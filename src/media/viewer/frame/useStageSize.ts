/*
 * Measures an element and keeps its size in state, again at each resize until unmounting. The
 * first measurement comes before the first paint.
 */
import { type RefObject, useLayoutEffect, useState } from 'react'
import type { Size } from '../gestures/zoom.ts'

/** The room for a picture; until the page is laid out, the whole window. */
export function useStageSize(stage: RefObject<HTMLElement | null>): Size {
  const [size, setSize] = useState<Size>(() => ({ width: window.innerWidth, height: window.innerHeight }))
  useLayoutEffect(() => {
    const element = stage.current
    if (!element) return
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element
      // An element without room measures 0; the last known size then stays.
      if (width && height) {
        // Returning the same object spares a render and the effects that depend on the size.
        setSize((known) => (known.width === width && known.height === height ? known : { width, height }))
      }
    }
    measure()
    const resizes = new ResizeObserver(measure)
    resizes.observe(element)
    return () => resizes.disconnect()
  }, [])
  return size
}
