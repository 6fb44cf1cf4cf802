import { isDisplayed } from '../layers/isDisplayed.ts'
import { controls } from './doubleTaps.ts'

const touchSlop = 10
const longestTapMs = 600

interface Press {
  control: HTMLElement
  x: number
  y: number
  at: number
}

/**
 * What is pressed may move away before it is let go, because something above it came or went. The tap is its all the same,
 * and not that of whatever has come to lie there.
 */
export function keepTapsWithTheirPress() {
  const ended = new AbortController()
  const { signal } = ended
  let press: Press | undefined
  window.addEventListener(
    'pointerdown',
    ({ clientX: x, clientY: y, isPrimary, target, timeStamp: at }) => {
      const control = pressableAt(target)
      press = isPrimary && control ? { control, x, y, at } : undefined
    },
    { capture: true, passive: true, signal },
  )
  window.addEventListener(
    'click',
    (event) => {
      // Keyboards and screen readers count no clicks.
      if (event.detail === 0 || !press || !isTap(event, press)) return
      const { control } = press
      const isInPlace = liesAt(control, press)
      press = undefined
      if (isInPlace || pressableAt(event.target) === control || !isDisplayed(control)) return
      event.preventDefault()
      event.stopPropagation()
      // Unlike `click()` it tells of a finger: to guards against double taps, and to controls that have heard the press.
      if (!control.matches(':disabled')) control.dispatchEvent(new PointerEvent('click', event))
    },
    { capture: true, signal },
  )
  return () => ended.abort()
}

const pressableAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>(controls) : null

const isTap = ({ clientX, clientY, timeStamp }: MouseEvent, { x, y, at }: Press) =>
  timeStamp - at < longestTapMs && Math.hypot(clientX - x, clientY - y) < touchSlop

function liesAt(element: HTMLElement, { x, y }: Press) {
  const { bottom, left, right, top } = element.getBoundingClientRect()
  return x >= left && x <= right && y >= top && y <= bottom
}
