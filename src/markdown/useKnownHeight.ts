import { type RefObject, useEffect, useRef, useState } from 'react'
import { Recent } from '#shared/Recent.ts'

const heights = new Recent<number>(500)
const settlesAfter = 400

/**
 * The height of a part of a growing text once nothing is added to it any more. With it the browser can skip the part
 * while it is off screen, also where the same text is drawn anew.
 */
export function useKnownHeight(
  text: string,
  isComplete: boolean,
): [RefObject<HTMLDivElement | null>, number | undefined] {
  const box = useRef<HTMLDivElement>(null)
  const [height, setHeight] = useState(() => heights.get(text))
  useEffect(() => {
    if (!isComplete) return
    const timer = setTimeout(() => setHeight(heights.set(text, box.current!.offsetHeight)), settlesAfter)
    return () => clearTimeout(timer)
  }, [text, isComplete])
  return [box, height]
}
