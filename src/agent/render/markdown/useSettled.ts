import { useEffect, useState } from 'react'

const settlesAfter = 400

/**
 * Becomes true a moment after something was drawn for good. From then on the browser may skip it while it is off
 * screen: it has been laid out once, so its height is known and scrolling doesn't jump.
 */
export function useSettled(isFinished: boolean): boolean {
  const [settled, setSettled] = useState(false)
  useEffect(() => {
    if (!isFinished) return
    const timer = setTimeout(() => setSettled(true), settlesAfter)
    return () => clearTimeout(timer)
  }, [isFinished])
  return settled && isFinished
}
