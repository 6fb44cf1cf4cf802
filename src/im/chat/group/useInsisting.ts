import { useEffect } from 'react'
import { systemClock } from '#platform/clock.ts'

const retryMs = 4000

/** Asks for what is missing until it is there: nothing else tells that the relay answers again. */
export function useInsisting(isMissing: boolean, ask: () => unknown) {
  useEffect(() => {
    if (!isMissing) return
    ask()
    return systemClock.every(retryMs, ask)
  }, [isMissing])
}
