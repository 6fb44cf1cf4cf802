import { useEffect, useState } from 'react'

/** The time, drawn again and again while `running`. */
export function useNow(everyMs: number, running = true) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!running) return
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), everyMs)
    return () => clearInterval(timer)
  }, [everyMs, running])
  return now
}
