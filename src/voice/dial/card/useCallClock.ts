import { useState } from 'react'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'

const secondMs = 1000

/** The time, second by second while something counts on it and the page is in sight. */
export function useCallClock(isNeeded: boolean) {
  const [now, setNow] = useState(Date.now)
  useVisiblePolling(() => setNow(Date.now()), secondMs, isNeeded)
  return now
}

export const secondsUntil = (time: number, now: number) => Math.ceil((time - now) / secondMs)
