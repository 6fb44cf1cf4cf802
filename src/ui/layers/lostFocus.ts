import { isEditableElement } from '../editable.ts'
import { hasTouchKeyboard } from '../keyboard/touchKeyboard.ts'
import { focusAgain, placeOf } from './focusReturn.ts'
import { isDisplayed } from './isDisplayed.ts'

/**
 * A row goes once it is dealt with, and a button rests while it works. Whoever presses keys then finds the focus beside
 * it, or where it was.
 */
export function findLostFocus() {
  let place: ReturnType<typeof placeOf> | undefined
  const find = () => {
    if (!place) return
    const { activeElement, body } = document
    const element = place.element.deref()
    const isThere = element !== undefined && isDisplayed(element)
    // What is hidden, and not removed, has the focus for a moment longer.
    const isLost = activeElement === body || (activeElement === element && !isThere)
    const isResting = isThere && element.matches(':disabled')
    if (isLost && !isResting) focusAgain(place)
  }
  // In the next frame: what gets the focus is observed as well, which an observer mustn't begin by itself.
  const vanished = new ResizeObserver(() => requestAnimationFrame(find))
  const enabled = new MutationObserver(find)
  const stop = () => {
    vanished.disconnect()
    enabled.disconnect()
    place = undefined
  }
  const ended = new AbortController()
  const { signal } = ended
  document.addEventListener('pointerdown', stop, { capture: true, signal })
  document.addEventListener(
    'focusin',
    ({ target }) => {
      stop()
      const isByKeys = target instanceof HTMLElement && target.matches(':focus-visible')
      if (!isByKeys || (isEditableElement(target) && hasTouchKeyboard())) return
      place = placeOf(target)
      vanished.observe(target)
      enabled.observe(target, { attributeFilter: ['disabled'] })
      // What goes before it was measured for the first time isn't missed by the observer.
      requestAnimationFrame(find)
    },
    { signal },
  )
  return () => {
    ended.abort()
    stop()
  }
}
