import type { MouseEvent, PointerEvent } from 'react'

/** A thumb that types rolls a little. */
const reachPx = 8

/**
 * For a button that has to answer as a key does: it leaves the focus where it is, and each tap counts, even while
 * another finger is still down or when the one before has only just ended. A click alone wouldn't come then.
 */
export const tapKey = (press: () => void) => ({
  onPointerDown: (event: PointerEvent) => {
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
  },
  onMouseDown: (event: MouseEvent) => event.preventDefault(),
  onPointerUp: ({ button, pointerId, clientX: x, clientY: y, currentTarget }: PointerEvent) => {
    // It came down elsewhere.
    if (!currentTarget.hasPointerCapture(pointerId)) return
    const { left, right, top, bottom } = currentTarget.getBoundingClientRect()
    const isInside =
      x >= left - reachPx && x <= right + reachPx && y >= top - reachPx && y <= bottom + reachPx
    // Unlike a click, this may come to a disabled button as well.
    if (button === 0 && isInside && currentTarget.matches(':enabled')) press()
  },
  onClick: ({ detail }: MouseEvent) => {
    // Keyboards and screen readers count no clicks.
    if (detail === 0) press()
  },
})
