import { useContext, useEffect, useEffectEvent } from 'react'
import { systemClock } from '#platform/clock.ts'
import { PaneActiveContext } from './layers/back.ts'

/** The first wait, which doubles each time, and the longest. */
const retryMs = 15_000
const longestRetryMs = 240_000

/**
 * Asks again for what couldn't be had, while it is in sight: the relay may answer by now. Ever more seldom, for it may
 * have refused for good, and a slow answer must not be overtaken by the next question each time.
 */
export function useRetries(isMissing: boolean, ask: () => unknown) {
  const isShown = useContext(PaneActiveContext)
  const askNewest = useEffectEvent(ask)
  useEffect(() => {
    if (!isMissing || !isShown) return
    let stop = () => {}
    const askAfter = (ms: number) => {
      stop = systemClock.after(ms, () => {
        if (document.visibilityState === 'hidden') return askAfter(retryMs)
        askNewest()
        askAfter(Math.min(2 * ms, longestRetryMs))
      })
    }
    askAfter(retryMs)
    return () => stop()
  }, [isMissing, isShown])
}
