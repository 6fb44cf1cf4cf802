import { useEffect, useRef, useState } from 'react'

/** Shorter texts are drawn as they come. */
const longFrom = 2000
const msPerChar = 1 / 20

/** The text as it is, or a moment ago where it is long and still grows: then it is drawn a few times a second. */
export function useUnhurried(text: string, growing: boolean): string {
  const latest = useRef(text)
  const [shown, setShown] = useState(text)
  const waits = growing && shown.length >= longFrom && text.startsWith(shown)
  const isBehind = growing && text.length >= longFrom && text !== shown

  useEffect(() => {
    latest.current = text
  })
  useEffect(() => {
    if (!isBehind) return
    const timer = setTimeout(() => setShown(latest.current), shown.length * msPerChar)
    return () => clearTimeout(timer)
  }, [isBehind, shown])

  return waits ? shown : text
}
