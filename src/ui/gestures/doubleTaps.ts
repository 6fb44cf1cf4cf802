/** The second tap of a double tap follows within this time. */
const pauseMs = 400
const reachPx = 24
export const controls =
  'button, a[href], label, summary, input, textarea, select, [role="button"], [contenteditable]'

interface Tap {
  x: number
  y: number
  /** When its outcome was drawn: a busy phone takes its time, and its user taps again. */
  at: number
  /** What was tapped. */
  on: EventTarget | null
}

/**
 * Lets a double tap do one thing. Its second half is dropped where the first has brought something else under the
 * finger, and on each control with `data-once`.
 */
export function installDoubleTapGuard() {
  const ended = new AbortController()
  let last: Tap | undefined
  document.addEventListener(
    'click',
    (event) => {
      // Keyboards and screen readers count no clicks.
      if (event.detail === 0) return
      const { clientX: x, clientY: y } = event
      const control = controlAt(event.target)
      const on = control ?? event.target
      const first = last && isSecond(event, last) ? last : undefined
      if (first && (first.on !== on || control?.hasAttribute('data-once'))) {
        // What does nothing has no outcome to wait for.
        first.at = Math.max(first.at, event.timeStamp)
        event.preventDefault()
        event.stopPropagation()
        return
      }
      const tap = { x, y, at: performance.now(), on }
      last = tap
      requestAnimationFrame(() => {
        tap.at = performance.now()
      })
    },
    { capture: true, signal: ended.signal },
  )
  return () => ended.abort()
}

/** A tap on a label clicks twice: the label, then what it stands for. */
function controlAt(target: EventTarget | null) {
  const control = target instanceof Element ? target.closest(controls) : null
  return control instanceof HTMLLabelElement ? control.control : control
}

/** A mouse counts its clicks itself, by the user's own settings. */
function isSecond(event: MouseEvent, { x, y, at }: Tap) {
  if ((event as PointerEvent).pointerType === 'mouse') return event.detail > 1
  return event.timeStamp - at < pauseMs && Math.hypot(event.clientX - x, event.clientY - y) < reachPx
}
