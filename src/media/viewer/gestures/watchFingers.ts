/*
 * Turns touch, mouse and wheel events into calls on ViewerGestures, with points counted from the
 * middle of the area and the events' own times. Touches and the mouse share start, move and end,
 * while the wheel goes straight to the zoom on show. One abort signal removes all the listeners
 * together.
 */
import type { ViewerGestures } from './ViewerGestures.ts'
import type { Point } from './zoom.ts'

/** How much one notch of a wheel enlarges. */
const wheelZoom = 0.002

/**
 * Hands fingers, the mouse and its wheel to the gestures of a viewer; the answer ends that. The listeners are the
 * page's own because only those may keep it from scrolling.
 */
export function watchFingers(area: HTMLElement, gestures: ViewerGestures) {
  const ended = new AbortController()
  const { signal } = ended
  // preventDefault() has no effect in a passive listener, and touchmove and wheel need it.
  const active = { signal, passive: false }

  const fromMiddle = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const { left, top, width, height } = area.getBoundingClientRect()
    return { x: clientX - left - width / 2, y: clientY - top - height / 2 }
  }
  // `touches` lists the fingers still down anywhere on the screen, so others are sifted out; at
  // touchend it leaves those that stay, as end() expects.
  const fingers = ({ touches }: TouchEvent) =>
    [...touches].filter(({ target }) => area.contains(target as Node)).map(fromMiddle)

  area.addEventListener('touchstart', (event) => gestures.start(fingers(event), event.timeStamp), {
    signal,
    passive: true,
  })
  area.addEventListener(
    'touchmove',
    (event) => {
      const own = gestures.move(fingers(event), event.timeStamp)
      if (own && event.cancelable) event.preventDefault()
    },
    active,
  )
  area.addEventListener('touchend', (event) => gestures.end(fingers(event), event.timeStamp), { signal })
  area.addEventListener('touchcancel', () => gestures.cancel(), { signal })

  const isMouse = ({ pointerType, buttons }: PointerEvent) => pointerType === 'mouse' && buttons === 1
  area.addEventListener(
    'pointerdown',
    (event) => {
      if (!isMouse(event)) return
      // Keeps moves and the release coming when the mouse leaves the area.
      area.setPointerCapture(event.pointerId)
      gestures.start([fromMiddle(event)], event.timeStamp)
    },
    { signal },
  )
  area.addEventListener(
    'pointermove',
    (event) => {
      if (isMouse(event)) gestures.move([fromMiddle(event)], event.timeStamp)
    },
    { signal },
  )
  area.addEventListener(
    'pointerup',
    (event) => {
      // By now no button is down, so isMouse() would refuse this event.
      if (event.pointerType === 'mouse') gestures.end([], event.timeStamp)
    },
    { signal },
  )

  area.addEventListener(
    'wheel',
    (event) => {
      const { zoom } = gestures
      if (!zoom || (zoom.scrolls && !event.ctrlKey)) return
      event.preventDefault()
      const faster = event.ctrlKey ? 5 : 1
      // The exponent makes equal turns up and down cancel out: a deltaY of -100 enlarges 1.22
      // times, with ctrl 2.72 times.
      zoom.wheel(fromMiddle(event), Math.exp(-event.deltaY * wheelZoom * faster))
    },
    active,
  )
  return () => ended.abort()
}
