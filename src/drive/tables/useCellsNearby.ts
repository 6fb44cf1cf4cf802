import { type RefObject, useContext, useEffect, useState } from 'react'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import type { Stretch } from './gridLayout.ts'

/** It moves so far at a time: each move costs something, and so does each cell. */
const stepPx = 256

interface Part {
  top: number
  bottom: number
  left: number
  right: number
}

const isSame = (one: Part, other: Part) =>
  one.top === other.top && one.bottom === other.bottom && one.left === other.left && one.right === other.right

/** From half a window before what is in sight to half a window after it. */
function around(start: number, size: number) {
  const first = Math.floor((start - size / 2) / stepPx) * stepPx
  return [first, first + Math.ceil((2 * size) / stepPx + 1) * stepPx] as const
}

/**
 * Which part of the grid has to be drawn, in pixels from its beginning. At first that is only what is in sight, so that
 * it is there soon.
 */
export function useCellsNearby(scroller: RefObject<HTMLElement | null>): Part {
  const [part, setPart] = useState<Part>(() => ({
    top: 0,
    bottom: window.innerHeight,
    left: 0,
    right: window.innerWidth,
  }))
  const shown = useContext(PaneActiveContext)
  useEffect(() => {
    const view = scroller.current
    if (!shown || !view) return
    const look = () => {
      if (!view.clientHeight) return
      const [top, bottom] = around(view.scrollTop, view.clientHeight)
      const [left, right] = around(view.scrollLeft, view.clientWidth)
      const next = { top, bottom, left, right }
      setPart((drawn) => (isSame(drawn, next) ? drawn : next))
    }
    const cancel = betweenKeys(look)
    view.addEventListener('scroll', look, { passive: true })
    window.addEventListener('resize', look)
    return () => {
      cancel()
      view.removeEventListener('scroll', look)
      window.removeEventListener('resize', look)
    }
  }, [scroller, shown])
  return part
}

export const isWithin = ({ size, start }: Stretch, from: number, to: number) =>
  start < to && start + size > from
