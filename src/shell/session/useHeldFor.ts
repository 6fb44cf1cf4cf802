import { useEffect, useState } from 'react'

/** True once the condition has held for the whole time; false as soon as it doesn't. */
export function useHeldFor(condition: boolean, ms: number) {
  const [held, setHeld] = useState(false)
  useEffect(() => {
    if (!condition) return
    const timer = setTimeout(() => setHeld(true), ms)
    return () => {
      clearTimeout(timer)
      setHeld(false)
    }
  }, [condition, ms])
  return condition && held
}
