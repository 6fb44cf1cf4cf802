import type { PointerEvent } from 'react'

/** Lets an element hear a finger wherever it goes; one that has been lifted already needs that no more. */
export function capturePointer({ currentTarget, pointerId }: PointerEvent, element: Element = currentTarget) {
  try {
    element.setPointerCapture(pointerId)
  } catch {}
}
