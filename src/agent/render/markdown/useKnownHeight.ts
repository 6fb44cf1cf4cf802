import { type CSSProperties, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Recent } from '../Recent.ts'
import { inTurn } from './inTurn.ts'

interface Measured {
  height: number
  /** Under which width and size of text. */
  under: string
}

const measured = new Recent<Measured>(500)
const settlesAfter = 400

interface KnownHeight {
  box: RefObject<HTMLDivElement | null>
  style?: CSSProperties
  /** Nothing need be drawn yet: the room is there. */
  waits: boolean
}

/**
 * Measures a part of a growing text once nothing is added to it any more. From then on the browser can skip it while it
 * is off screen, and where the same text is drawn anew, as a stored message, what is off screen follows bit by bit.
 */
export function useKnownHeight(text: string, isComplete: boolean): KnownHeight {
  const box = useRef<HTMLDivElement>(null)
  const [known, setKnown] = useState(() => measured.get(text))
  const [waits, setWaits] = useState(known !== undefined)

  useEffect(() => {
    if (!isComplete) return
    const timer = setTimeout(() => {
      const { offsetHeight: height } = box.current!
      setKnown(measured.set(text, { height, under: conditionsOf(box.current!) }))
    }, settlesAfter)
    return () => clearTimeout(timer)
  }, [text, isComplete])

  useLayoutEffect(() => {
    if (!waits) return
    const isOutdated = known?.under !== conditionsOf(box.current!)
    if (isOutdated) setKnown(undefined)
    if (isOutdated || isInSight(box.current!)) setWaits(false)
    else return inTurn(() => setWaits(false))
  }, [waits, known])

  const style = known && {
    contentVisibility: 'auto' as const,
    containIntrinsicHeight: `auto ${known.height}px`,
    minHeight: waits ? known.height : undefined,
  }
  return { box, style, waits }
}

const conditionsOf = (box: HTMLElement) => `${box.offsetWidth} ${getComputedStyle(box).fontSize}`

/** What is just outside counts too: it may be there with the next movement of a finger. */
function isInSight(box: HTMLElement) {
  const { top, bottom } = box.getBoundingClientRect()
  return bottom > -innerHeight / 2 && top < innerHeight * 1.5
}
