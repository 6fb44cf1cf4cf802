import { useEffect, useRef, useState } from 'react'

const comparedEnd = 200

/** Only the end of what was there is compared: this is asked with each word that comes in. */
const goesOn = (text: string, before: string) => {
  const from = Math.max(0, before.length - comparedEnd)
  return text.startsWith(before.slice(from), from)
}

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

  return waits && goesOn(text, shown) ? shown : text
}
