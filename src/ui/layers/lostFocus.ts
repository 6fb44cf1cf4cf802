import { isEditableElement } from '../editable.ts'
import { hasTouchKeyboard } from '../keyboard/touchKeyboard.ts'
import { focusFirst, openersOf } from './focusReturn.ts'
import { isDisplayed } from './isDisplayed.ts'
import { tabStops } from './modalFocus.ts'

/** An element that has the focus, what led there, everything around it, and what stood beside each of these. */
interface Place {
  element: HTMLElement
  openers: readonly HTMLElement[]
  around: { parent: Element; beside: (Element | null)[] }[]
}

function placeOf(element: HTMLElement): Place {
  const around: Place['around'] = []
  let at: Element = element
  while (at.parentElement && at.parentElement !== document.body) {
    around.push({ parent: at.parentElement, beside: [at.nextElementSibling, at.previousElementSibling] })
    at = at.parentElement
  }
  return { element, openers: openersOf(element), around }
}

/** A field isn't gone to unasked: the keyboard would come up by itself. */
const isButton = (stop: HTMLElement) => stop.tabIndex >= 0 && !isEditableElement(stop)

/** What stands where that was: the next row of a list or the one before, else the page or dialog around. */
function* nearby({ around, openers }: Place) {
  for (const { beside, parent } of around) {
    if (!parent.isConnected) continue
    for (const neighbour of beside)
      if (neighbour instanceof HTMLElement) yield* [neighbour, ...tabStops(neighbour)].filter(isButton)
    if (parent.hasAttribute('tabindex')) yield parent as HTMLElement
  }
  yield* openers
}

/**
 * A row goes once it is dealt with, and a button rests while it works. Whoever presses keys then finds the focus beside
 * it, or where it was.
 */
export function findLostFocus(page: Document = document) {
  let place: Place | undefined
  const find = () => {
    if (!place || page.activeElement !== page.body) return
    const { element } = place
    const isResting = element.matches(':disabled') && element.isConnected && isDisplayed(element)
    if (!isResting) focusFirst([element, ...nearby(place)])
  }
  const vanished = new ResizeObserver(find)
  const enabled = new MutationObserver(find)
  const stop = () => {
    vanished.disconnect()
    enabled.disconnect()
    place = undefined
  }
  const ended = new AbortController()
  const { signal } = ended
  page.addEventListener('pointerdown', stop, { capture: true, signal })
  page.addEventListener(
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
