import { useEffect, useState } from 'react'
import { onPageSeen } from '#platform/appLifecycle.ts'

/** The time, drawn again and again while `running`, and as soon as a phone wakes up that has slept over it. */
export function useNow(everyMs: number, running = true) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!running) return
    const look = () => setNow(Date.now())
    look()
    const timer = setInterval(look, everyMs)
    const stop = onPageSeen(look)
    return () => {
      clearInterval(timer)
      stop()
    }
  }, [everyMs, running])
  return now
}
