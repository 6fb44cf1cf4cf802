import { useEffect, useRef, useState } from 'react'

const firstPart = 20_000
const smallestStep = 2000
const largestStep = 60_000
/** A part that holds up the page for longer makes the next one smaller. */
const longTaskMs = 50

/** A very long text as far as it can be drawn without holding up the page; the rest follows by itself. */
export function useInParts(text: string): string {
  const [length, setLength] = useState(firstPart)
  const step = useRef(firstPart)
  const startedAt = useRef<number>(undefined)
  // What comes in word by word is shown at once.
  if (text.length > length && text.length - length < smallestStep) setLength(text.length)
  const isCut = text.length > length

  useEffect(() => {
    if (!isCut) return
    const taken = startedAt.current === undefined ? 0 : performance.now() - startedAt.current
    const factor = taken > longTaskMs ? 0.5 : 2
    if (taken) step.current = Math.min(largestStep, Math.max(smallestStep, step.current * factor))
    const timer = setTimeout(() => {
      startedAt.current = performance.now()
      setLength(length + step.current)
    }, taken)
    return () => clearTimeout(timer)
  }, [isCut, length])

  return isCut ? text.slice(0, length) : text
}
