import { useContext, useEffect, useEffectEvent } from 'react'
import { systemClock } from '#platform/clock.ts'
import { PaneActiveContext } from './layers/back.ts'

const retryMs = 15_000

/** Asks again every now and then, while in sight, for what couldn't be had: the relay may answer by now. */
export function useRetries(isMissing: boolean, ask: () => unknown) {
  const isShown = useContext(PaneActiveContext)
  const askNewest = useEffectEvent(ask)
  useEffect(() => {
    if (!isMissing || !isShown) return
    return systemClock.every(retryMs, () => {
      if (document.visibilityState === 'visible') askNewest()
    })
  }, [isMissing, isShown])
}
