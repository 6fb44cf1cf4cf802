import { useEffect, useRef, useState } from 'react'

const refreshMs = 200

/** Seconds since the thinking began, frozen when it ends; 0 for thoughts that nobody watched. */
export function useThinkingTime(active: boolean): number {
  const startedAt = useRef<number>(undefined)
  const [seconds, setSeconds] = useState(0)

  useEffect(() => {
    if (!active) return
    startedAt.current ??= performance.now()
    const refresh = () => setSeconds((performance.now() - startedAt.current!) / 1000)
    refresh()
    const timer = setInterval(refresh, refreshMs)
    return () => {
      clearInterval(timer)
      refresh()
    }
  }, [active])

  return seconds
}
