import { isAndroid } from '#platform/native.ts'
import { bottomBars } from './KnownElements.ts'
import { setStatusBarChrome } from './theme/statusBar.ts'
import { pageBackgroundColor } from './theme/themes.ts'

/** On what dims the page; on a page that covers it all the bars follow that. */
const lookThrough = '[data-preserve-page-chrome]'
const modalFlag = 'data-duo-navigation-modal'
const barBody = '.composer-card, .im-composer-shell, .im-select-shell'

const headers = new Set<Element>()
const watchedBars = new Set<Element>()
let topCovered = false
let bottomShown = false
let frame = 0
let stopObserving: (() => void) | undefined

/** Whether the element is what one sees at the point, sheets over the page left aside. */
function isChromeVisibleAt(element: Element, x: number, y: number) {
  const topmost = document.elementFromPoint(x, y)
  if (!topmost?.closest(lookThrough)) {
    return !document.documentElement.hasAttribute(modalFlag) && element.contains(topmost)
  }
  const behind = document.elementsFromPoint(x, y).find((candidate) => !candidate.closest(lookThrough))
  return behind !== undefined && element.contains(behind)
}

function isUnderStatusBar(header: Element) {
  const { width, top, bottom, left, right } = header.getBoundingClientRect()
  const [start, end] = [Math.max(0, left), Math.min(window.innerWidth, right)]
  return width > 0 && top <= 1 && bottom > 1 && start < end && isChromeVisibleAt(header, (start + end) / 2, 1)
}

function isBarShown(bar: Element) {
  const body = bar.matches('.tabbar, button') ? bar : bar.querySelector(barBody)
  const box = body?.getBoundingClientRect()
  if (!box?.width || !box.height) return false
  return isChromeVisibleAt(bar, box.left + box.width / 2, box.top + box.height / 2)
}

/** While the small apps' own screen stands in the middle, the bars keep the look they have. */
function isFrozen() {
  const floating = document.querySelector('.miniapp-floors[data-active] [data-center]')
  return floating !== null && !document.documentElement.hasAttribute(modalFlag)
}

function updatePageChrome() {
  frame = 0
  if (isFrozen()) return
  const top = [...headers].some(isUnderStatusBar)
  const bottom = [...watchedBars].some(isBarShown)
  if (top === topCovered && bottom === bottomShown) return
  topCovered = top
  bottomShown = bottom
  setStatusBarChrome(top, pageBackgroundColor(), bottom)
}

function scheduleSystemBarSync() {
  if (!frame) frame = requestAnimationFrame(updatePageChrome)
}

function observePage() {
  const ended = new AbortController()
  const { signal } = ended
  const changes = new MutationObserver(scheduleSystemBarSync)
  changes.observe(document.documentElement, {
    subtree: true,
    childList: true,
    attributeFilter: ['class', 'style', 'hidden', 'open', modalFlag],
  })
  window.addEventListener('resize', scheduleSystemBarSync, { signal })
  for (const name of ['animationend', 'transitionend']) {
    document.addEventListener(name, scheduleSystemBarSync, { capture: true, signal })
  }
  return () => {
    changes.disconnect()
    ended.abort()
  }
}

function observePageChrome(registry: Set<Element>, element: Element) {
  if (!isAndroid) return
  registry.add(element)
  stopObserving ??= observePage()
  scheduleSystemBarSync()
  return () => {
    registry.delete(element)
    if (!headers.size && !watchedBars.size) {
      stopObserving?.()
      stopObserving = undefined
    }
    scheduleSystemBarSync()
  }
}

/** Android draws its status bar to suit a frosted header that reaches the top edge. */
export const trackTopChrome = (header: Element) => observePageChrome(headers, header)

/** What floats keeps clear of it; Android draws its navigation bar to suit it: a tab bar, composer or selection bar. */
export function trackBottomChrome(bar: Element) {
  const forget = bottomBars.add(bar)
  const unobserve = observePageChrome(watchedBars, bar)
  return () => {
    forget()
    unobserve?.()
  }
}
