import { isDisplayed } from '../layers/isDisplayed.ts'

/** The overlays that cover the page like a modal dialog. */
const modalOverlays = [
  '.model-backdrop',
  '.asst-editor-backdrop',
  '.call-save-sheet-backdrop',
  '.aic-backdrop',
  '.acs-quick-backdrop',
  '.my-node-layer',
  'dialog.gr-dialog:not(.gr-lightbox)',
  'dialog.wb-space-dialog',
  '.gr-roster.gr-roster-drawer',
  '.gr-list.wb-drawer-panel',
  '.gr-share-preview-backdrop',
]

export const modalOverlaySelector = modalOverlays.join(', ')

/** The same without the backdrop of a message's menu, which gives its own haptic answer. */
export const hapticOverlaySelector = modalOverlays
  .map((overlay) => `${overlay}:not(.im-message-menu-backdrop)`)
  .join(', ')

function isClosed(element: Element) {
  if (element instanceof HTMLDialogElement) return !element.open
  const { classList } = element
  if (classList.contains('gr-roster-drawer')) return element.getAttribute('data-drawer-open') !== 'true'
  return classList.contains('wb-drawer-panel') && element.getAttribute('data-open') !== 'true'
}

function isMarkedHidden(element: Element) {
  if (element.getAttribute('aria-hidden') === 'true' || element.hasAttribute('hidden')) return true
  const { display, visibility } = getComputedStyle(element)
  return display === 'none' || visibility === 'hidden' || visibility === 'collapse'
}

/** The overlay itself is closed or hidden, whatever stands around it. */
export const isOverlayHidden = (element: Element) => isClosed(element) || isMarkedHidden(element)

export function isOverlayVisible(element: Element) {
  if (isClosed(element) || !isDisplayed(element)) return false
  for (let at: Element | null = element; at; at = at.parentElement) if (isMarkedHidden(at)) return false
  return true
}

const telling = [
  'class',
  'style',
  'hidden',
  'aria-hidden',
  'aria-modal',
  'open',
  'data-open',
  'data-drawer-open',
]

/**
 * Hands over the overlays of the page, in the order of the document, now and whenever one of them may have
 * come, gone or changed; the answer ends it.
 */
export function watchOverlays(selector: string, evaluate: (overlays: readonly Element[]) => void) {
  const tracked = new Set<Element>(document.querySelectorAll(selector))
  let watching = true
  let pending = false

  function evaluateNow() {
    pending = false
    if (!watching) return
    for (const element of tracked) if (!element.isConnected) tracked.delete(element)
    const inOrder = [...tracked].sort((a, b) =>
      a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1,
    )
    evaluate(inOrder)
  }

  function track(node: Node) {
    if (!(node instanceof Element)) return false
    const found = [...(node.matches(selector) ? [node] : []), ...node.querySelectorAll(selector)]
    for (const element of found) tracked.add(element)
    return found.length > 0
  }

  function isRelevant({ type, target, addedNodes, removedNodes }: MutationRecord) {
    if (type === 'attributes') return [...tracked].some((element) => target.contains(element))
    const added = [...addedNodes].filter(track).length > 0
    return added || (removedNodes.length > 0 && [...tracked].some((element) => !element.isConnected))
  }

  const changes = new MutationObserver((records) => {
    const relevant = records.filter(isRelevant).length > 0
    if (!relevant || pending) return
    pending = true
    queueMicrotask(evaluateNow)
  })
  changes.observe(document.body, { subtree: true, childList: true, attributeFilter: telling })
  evaluateNow()
  return () => {
    watching = false
    changes.disconnect()
  }
}
