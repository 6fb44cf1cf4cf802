import { useEffect, useRef, useState } from 'react'

const shortestWait = 24
const msPerChar = 1 / 20

/** A growing text as it was a moment ago: the longer it is, the less often it changes. A finished one as it is. */
export function useUnhurried(text: string, growing: boolean): string {
  const latest = useRef(text)
  const [shown, setShown] = useState(text)
  const isBehind = growing && text !== shown

  useEffect(() => {
    latest.current = text
  })
  useEffect(() => {
    if (!isBehind) return
    const timer = setTimeout(() => setShown(latest.current), shortestWait + shown.length * msPerChar)
    return () => clearTimeout(timer)
  }, [isBehind, shown])

  return growing && text.startsWith(shown) ? shown : text
}
