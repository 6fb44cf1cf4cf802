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
export function keepTapsWithTheirPress(page: Document = document) {
  const ended = new AbortController()
  const { signal } = ended
  let press: Press | undefined
  page.addEventListener(
    'pointerdown',
    ({ clientX: x, clientY: y, isPrimary, target, timeStamp: at }) => {
      const control = pressableAt(target)
      press = isPrimary && control ? { control, x, y, at } : undefined
    },
    { capture: true, passive: true, signal },
  )
  page.addEventListener(
    'click',
    (event) => {
      // Keyboards and screen readers count no clicks.
      if (event.detail === 0 || event.defaultPrevented || !press || !isTap(event, press)) return
      const { control } = press
      press = undefined
      if (pressableAt(event.target) === control || !isDisplayed(control) || liesUnder(control, event)) return
      event.preventDefault()
      event.stopPropagation()
      control.click()
    },
    { capture: true, signal },
  )
  return () => ended.abort()
}

const pressableAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>(controls) : null

const isTap = ({ clientX, clientY, timeStamp }: MouseEvent, { x, y, at }: Press) =>
  timeStamp - at < longestTapMs && Math.hypot(clientX - x, clientY - y) < touchSlop

function liesUnder(element: HTMLElement, { clientX: x, clientY: y }: MouseEvent) {
  const { bottom, left, right, top } = element.getBoundingClientRect()
  return x >= left && x <= right && y >= top && y <= bottom
}
