import { useContext, useEffect, useEffectEvent, useRef } from 'react'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { lineBack } from '#shared/lineBack.ts'
import { PaneActiveContext } from './layers/back.ts'

/** The first wait, which doubles each time, and the longest. */
const retryMs = 15_000
const longestRetryMs = 240_000
/** After an outage, or in sight again: whatever reads itself anew by then needn't be asked for twice. */
const soonMs = 1500
/** A try that has taken the error's place for so long has brought what was missing. */
const wellAfterMs = 60_000

/**
 * Asks again for what couldn't be had, while it is in sight: soon after the line is back, and now and then, for the relay
 * may answer by now. Ever more seldom, for it may have refused for good, and a slow answer must not be overtaken by the
 * next question each time.
 */
export function useRetries(isMissing: boolean, ask: () => unknown) {
  const isShown = useContext(PaneActiveContext)
  const askNewest = useEffectEvent(ask)
  // Where a spinner takes the error's place during each try, the wait grows all the same.
  const waitMs = useRef(retryMs)
  useEffect(() => {
    if (!isShown) {
      waitMs.current = soonMs
      return
    }
    let stop = () => {}
    const askAfter = (ms: number) => {
      waitMs.current = ms
      stop()
      stop = isMissing
        ? systemClock.after(ms, () => {
            if (document.visibilityState === 'hidden') return askAfter(retryMs)
            askNewest()
            askAfter(ms < retryMs ? retryMs : Math.min(2 * ms, longestRetryMs))
          })
        : systemClock.after(wellAfterMs, () => {
            waitMs.current = retryMs
          })
    }
    askAfter(waitMs.current)
    const askSoon = () => askAfter(soonMs)
    const unfollowLine = lineBack.add(askSoon)
    const unfollowApp = onAppActiveChange((isActive) => isActive && askSoon())
    return () => {
      unfollowLine()
      unfollowApp()
      stop()
    }
  }, [isMissing, isShown])
}
