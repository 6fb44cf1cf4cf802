import { type RefObject, useEffect, useState } from 'react'
import type { NearViewport } from './NearViewport.ts'

/** Turns true when the element first comes near the viewport: a long document is drawn as far as somebody reads. */
export function useReached(element: RefObject<Element | null>, sight: NearViewport) {
  const [isReached, setIsReached] = useState(false)
  useEffect(() => {
    if (!isReached) return sight.watch(element.current!, (isNear) => isNear && setIsReached(true))
  }, [element, sight, isReached])
  return isReached
}
