import { useEffect, useState } from 'react'

const secondMs = 1000

/** All that counts on the screen turns at the same moment. */
const wholeSecond = () => Date.now() - (Date.now() % secondMs)

/** The time, second by second while something counts on it and the page is in sight. */
export function useCallClock(isNeeded: boolean) {
  const [now, setNow] = useState(wholeSecond)
  useEffect(() => {
    if (!isNeeded) return
    let timer: ReturnType<typeof setTimeout>
    const tick = () => {
      if (document.visibilityState === 'visible') setNow(wholeSecond())
      timer = setTimeout(tick, secondMs - (Date.now() % secondMs))
    }
    tick()
    return () => clearTimeout(timer)
  }, [isNeeded])
  return now
}

export const secondsUntil = (time: number, now: number) => Math.ceil((time - now) / secondMs)
