import { isEditableElement } from '../editable.ts'
import { isDisplayed } from './isDisplayed.ts'
import { tabStops } from './tabStops.ts'

/**
 * An element that has the focus, and where that goes once the element is gone. A single one held fast would keep all that
 * was around it in memory, such as a long conversation.
 */
interface FocusPlace {
  element: WeakRef<HTMLElement>
  isField: boolean
  /** Whether the focus could be seen there: whoever goes by taps has no use for its ring. */
  isVisible: boolean
  /** What stands beside it, then what is around it, and so on up to its page or dialog. */
  nearby: readonly WeakRef<Element>[]
  within?: WeakRef<HTMLElement>
  /** What had the focus when that page or dialog opened. */
  opener?: FocusPlace | undefined
}

/** For each page and dialog, what had the focus when it opened. */
const openers = new WeakMap<Element, FocusPlace | undefined>()

/** What had the focus last; it may be gone, and all around it, before the next thing opens. */
let last: FocusPlace | undefined
globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (target instanceof HTMLElement) last = placeOf(target)
})

export function placeOf(element: HTMLElement): FocusPlace {
  const nearby: WeakRef<Element>[] = []
  const place = {
    element: new WeakRef(element),
    isField: isEditableElement(element),
    isVisible: element.matches(':focus-visible'),
    nearby,
  }
  let at = element
  while (!openers.has(at)) {
    const { nextElementSibling: next, parentElement: parent, previousElementSibling: previous } = at
    if (!parent || parent === document.body) return place
    for (const beside of [next, previous, parent]) if (beside) nearby.push(new WeakRef(beside))
    at = parent
  }
  return { ...place, within: new WeakRef(at), opener: openers.get(at) }
}

/** A field isn't gone to unasked: the keyboard would come up by itself. */
const isButton = (stop: HTMLElement) => stop.tabIndex >= 0 && !isEditableElement(stop)

function* waysBack({ element, nearby, within }: FocusPlace): Generator<HTMLElement> {
  const itself = element.deref()
  if (itself && isDisplayed(itself)) yield itself
  for (const known of nearby) {
    const beside = known.deref()
    if (beside instanceof HTMLElement && beside.isConnected)
      yield* [beside, ...tabStops(beside)].filter(isButton)
  }
  const around = within?.deref()
  if (around) yield around
}

/** To the element, else to what stands there now, else to the page or dialog around it, else to what had opened that. */
export function focusAgain(place: FocusPlace) {
  for (const element of waysBack(place)) {
    element.focus({ preventScroll: true, focusVisible: place.isVisible })
    if (document.activeElement === element) return
  }
  if (place.opener) focusAgain(place.opener)
}

/** A field that was left isn't gone back to: the keyboard would come up by itself. */
function focused() {
  const { activeElement, body } = document
  if (activeElement instanceof HTMLElement && activeElement !== body) return placeOf(activeElement)
  return last?.isField ? undefined : last
}

/** Someone who types where they can still see it goes on typing. */
const isTypingElsewhere = (page: Element) => {
  const { activeElement } = document
  return isEditableElement(activeElement) && isDisplayed(activeElement) && !page.contains(activeElement)
}

/** Not a drawer that is closed. */
const pageWithin = ':is([role="dialog"], [role="region"])[tabindex]:not([inert], [inert] *)'

/** Gives a page that opens the focus, if it is in sight. The answer is called when the page goes, and gives it back. */
export function focusPage(page: HTMLElement, isInSight = true) {
  const giveBack = rememberFocus(page)
  if (isInSight && !page.contains(document.activeElement) && !isTypingElsewhere(page)) {
    const named = page.querySelector<HTMLElement>(pageWithin)
    // By itself WebKit forgets here that somebody goes by keys.
    const focusVisible = openers.get(page)?.isVisible || undefined
    ;(named ?? page).focus({ preventScroll: true, focusVisible })
  }
  // What lies beneath comes to light with the same change, unless another page takes the focus with it.
  return () => queueMicrotask(() => document.activeElement === document.body && giveBack())
}

/** For whatever takes the focus when it opens, `container` being what it opens in. The answer gives the focus back. */
export function rememberFocus(container?: Element) {
  const before = focused()
  if (container) openers.set(container, before)
  return () => before && focusAgain(before)
}
