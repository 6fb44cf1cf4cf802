import type { PointerEvent } from 'react'

const degrees = 5
const shiftPx = 6
const names = ['--gr-rx', '--gr-ry', '--gr-mx', '--gr-my', '--gr-px', '--gr-py']

/** A card leans towards the mouse over it. */
export const tilt = {
  onPointerMove({ clientX, clientY, currentTarget: card, pointerType }: PointerEvent<HTMLElement>) {
    if (pointerType !== 'mouse') return
    const { height, left, top, width } = card.getBoundingClientRect()
    const [x, y] = [(clientX - left) / width, (clientY - top) / height]
    const values = [
      `${(0.5 - y) * 2 * degrees}deg`,
      `${(x - 0.5) * 2 * degrees}deg`,
      `${clientX - left}px`,
      `${clientY - top}px`,
      `${(0.5 - x) * shiftPx}px`,
      `${(0.5 - y) * shiftPx}px`,
    ]
    for (const [at, name] of names.entries()) card.style.setProperty(name, values[at]!)
  },
  onPointerLeave({ currentTarget: card }: PointerEvent<HTMLElement>) {
    for (const name of names) card.style.removeProperty(name)
  },
}
