import { useEffect, useRef, useState } from 'react'
import { partEnd } from './parsing/textParts.ts'

/** So much of a text is drawn at once. */
export const firstPart = 40_000
const smallestStep = 4000
const largestStep = 120_000
/** A part that holds up the page for longer makes the next one smaller. */
const longTaskMs = 50

/** A very long text as far as it can be drawn without holding up the page; the rest follows by itself. */
export function useInParts(text: string): string {
  const [end, setEnd] = useState(() => partEnd(text, 0, firstPart))
  const step = useRef(firstPart)
  const startedAt = useRef<number>(undefined)
  // What comes in word by word is shown at once.
  if (text.length > end && partEnd(text, end, smallestStep) === text.length) setEnd(text.length)
  const isCut = text.length > end

  useEffect(() => {
    if (!isCut) {
      // What is wanted later doesn't wait for as long as somebody has read.
      startedAt.current = undefined
      return
    }
    const taken = startedAt.current === undefined ? 0 : performance.now() - startedAt.current
    const factor = taken > longTaskMs ? 0.5 : 2
    if (taken) step.current = Math.min(largestStep, Math.max(smallestStep, step.current * factor))
    const timer = setTimeout(() => {
      startedAt.current = performance.now()
      setEnd(partEnd(text, end, step.current))
    }, taken)
    return () => clearTimeout(timer)
    // Words that come in meanwhile don't begin the wait anew.
  }, [isCut, end])

  return isCut ? text.slice(0, end) : text
}
