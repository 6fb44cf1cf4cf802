import { useContext, useEffect, useState } from 'react'
import { StageContext } from '../../viewer/frame/StageContext.ts'

/** At or below this a picture counts as not enlarged. */
const resting = 1.05

/** How many times the picture has been enlarged at most, in whole numbers. */
export function useZoomReached(watched: boolean) {
  const { gestures } = useContext(StageContext)!
  const [reached, setReached] = useState(1)
  useEffect(() => {
    if (!watched) return
    const ended = new AbortController()
    const look = () => {
      const scale = gestures.zoom?.scale ?? 1
      if (scale > resting) setReached((before) => Math.max(before, Math.ceil(scale)))
    }
    for (const end of ['touchend', 'pointerup', 'wheel', 'keyup'])
      window.addEventListener(end, look, { passive: true, signal: ended.signal })
    return () => ended.abort()
  }, [watched, gestures])
  return reached
}
