import { isEditableElement } from '../editable.ts'
import { isDisplayed } from './isDisplayed.ts'

/** What had the focus when something opened, before it what had opened that, and so on. */
const openers = new WeakMap<Element, readonly HTMLElement[]>()

/** What had the focus last, and its openers; it may be gone, and all around it, before the next thing opens. */
let last: HTMLElement | undefined
let openersOfLast: readonly HTMLElement[] = []
globalThis.document?.addEventListener('focusin', ({ target }) => {
  if (!(target instanceof HTMLElement)) return
  last = target
  openersOfLast = openersOf(target)
})

/** Where the focus goes from what is gone: to the page or dialog around it, to what had opened that, and so on. */
export function openersOf(element: Element): readonly HTMLElement[] {
  for (let around: Element | null = element; around; around = around.parentElement) {
    const chain = openers.get(around)
    if (chain) return [around as HTMLElement, ...chain]
  }
  return []
}

/** Not all of them are still there, in sight and able to take it. */
export function focusFirst(elements: Iterable<HTMLElement>) {
  for (const element of elements) {
    element.focus({ preventScroll: true })
    if (document.activeElement === element) return
  }
}

/** A field that was left isn't gone back to: the keyboard would come up by itself. */
function focused() {
  const { activeElement, body } = document
  if (activeElement instanceof HTMLElement && activeElement !== body) return activeElement
  return isEditableElement(last ?? null) ? undefined : last
}

/** Someone who types where they can still see it goes on typing. */
const isTypingElsewhere = (page: Element) => {
  const { activeElement } = document
  return isEditableElement(activeElement) && isDisplayed(activeElement) && !page.contains(activeElement)
}

/** Gives a page that opens the focus, if it is in sight. The answer is called when the page goes, and gives it back. */
export function focusPage(page: HTMLElement, isInSight = true) {
  const giveBack = rememberFocus(page)
  if (isInSight && !page.contains(document.activeElement) && !isTypingElsewhere(page)) {
    const named = page.querySelector<HTMLElement>('[role="dialog"][tabindex], [role="region"][tabindex]')
    ;(named ?? page).focus({ preventScroll: true })
  }
  // What lies beneath comes to light with the same change, unless another page takes the focus with it.
  return () => queueMicrotask(() => document.activeElement === document.body && giveBack())
}

/**
 * For whatever takes the focus when it opens, `container` being what it opens in. The answer gives the focus back to
 * what had it before or, when that is gone, to what had opened that.
 */
export function rememberFocus(container?: Element) {
  const before = focused()
  const chain = before ? [before, ...(before === last ? openersOfLast : openersOf(before))] : []
  if (container) openers.set(container, chain)
  return () => focusFirst(chain)
}
