import { useEffect, useState } from 'react'

const settlesAfter = 400

/**
 * Becomes true a moment after something was drawn. From then on the browser may skip it while it is off screen: it
 * has been laid out once, so its height is known and scrolling doesn't jump.
 */
export function useSettled(): boolean {
  const [settled, setSettled] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(true), settlesAfter)
    return () => clearTimeout(timer)
  }, [])
  return settled
}
