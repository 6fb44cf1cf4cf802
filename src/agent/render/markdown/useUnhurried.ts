import { useEffect, useRef, useState } from 'react'

/** A growing text as it was up to so many milliseconds ago; a finished one, and one without a wait, as it is. */
export function useUnhurried(text: string, growing: boolean, waitMs: number): string {
  const latest = useRef(text)
  const [shown, setShown] = useState(text)
  const waits = growing && waitMs > 0
  const isBehind = waits && text !== shown

  useEffect(() => {
    latest.current = text
  })
  useEffect(() => {
    if (!isBehind) return
    const timer = setTimeout(() => setShown(latest.current), waitMs)
    return () => clearTimeout(timer)
    // The wait grows with the text; a timer that runs keeps its own.
  }, [isBehind, shown])

  return waits && text.startsWith(shown) ? shown : text
}
