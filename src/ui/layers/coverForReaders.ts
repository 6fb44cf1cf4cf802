import { announce } from '../announce.ts'
import { layerAt } from './layer.ts'

/** Dialogs and menus in sight. */
const inSight: HTMLElement[] = []
const covered = new Set<Element>()
let isDue = false

/**
 * While a dialog is in sight, whoever has the screen read out finds nothing beneath it, as phones don't go by `aria-modal`.
 * The answer ends that.
 */
export function coverForReaders(dialog: HTMLElement) {
  inSight.push(dialog)
  coverSoon()
  return () => {
    inSight.splice(inSight.indexOf(dialog), 1)
    coverSoon()
  }
}

/** What opens at the same moment has its layer by then. */
function coverSoon() {
  if (isDue) return
  isDue = true
  queueMicrotask(() => {
    isDue = false
    cover()
  })
}

const isModal = (dialog: HTMLElement) =>
  dialog.matches('[aria-modal="true"]') || dialog.querySelector('[aria-modal="true"]') !== null

/** Of two in one layer the later one on the page lies on top. */
const isBefore = (dialog: HTMLElement, other: HTMLElement) =>
  (dialog.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) > 0

function cover() {
  for (const element of covered) element.removeAttribute('aria-hidden')
  covered.clear()
  const placed = inSight
    .map((dialog) => ({ dialog, layer: layerAt(dialog) }))
    .sort((a, b) => a.layer - b.layer || (isBefore(a.dialog, b.dialog) ? -1 : 1))
  const top = placed.findLastIndex(({ dialog }) => isModal(dialog))
  if (top >= 0)
    hideAround(
      document.body,
      placed.slice(top).map(({ dialog }) => dialog),
    )
}

/** What tells something, such as a toast, and what floats above dialogs. */
const isAbove = (element: Element) => element.matches('[role="status"], [role="alert"], [data-above-dialogs]')

function hideAround(place: Element, left: readonly HTMLElement[]) {
  for (const element of place.children) {
    if (left.some((dialog) => dialog === element) || isAbove(element)) continue
    if (left.some((dialog) => element.contains(dialog))) hideAround(element, left)
    else if (!element.hasAttribute('aria-hidden')) {
      element.setAttribute('aria-hidden', 'true')
      covered.add(element)
    }
  }
}

/** A `ref` for news in its place on the page, which nobody would hear there beneath a dialog. */
export function tellOverDialogs(news: HTMLElement | null) {
  // biome-ignore lint/performance/useDomNodeTextContent: its lines are read apart
  if (news?.closest('[aria-hidden="true"]')) announce(news.innerText)
}
