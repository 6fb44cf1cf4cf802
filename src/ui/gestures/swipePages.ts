import { useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { isIos, isNativeApp } from '#platform/native.ts'
import { prefersReducedMotion } from '../motion.ts'
import { Slide, type SwipePage } from './slide.ts'

const edgeBackDurationMs = 360

const pages: SwipePage[] = []

/** Lets the edge swipe of iOS move this page; the answer takes it out again. */
function pushEdgeSwipePage(page: SwipePage) {
  pages.push(page)
  return () => {
    const at = pages.lastIndexOf(page)
    if (at >= 0) pages.splice(at, 1)
  }
}

function pageAt(x: number, y: number) {
  for (let element = document.elementFromPoint(x, y); element; element = element.parentElement) {
    const page = pages.findLast((candidate) => candidate.el() === element)
    if (page) return page
    if (getComputedStyle(element).position === 'fixed') return
  }
}

/** The page that fills the middle of the window; none where a panel floats over it or two share it. */
export function findSwipePage() {
  if (!pages.some((page) => page.el()?.isConnected)) return
  const x = window.innerWidth / 2
  const page = pageAt(x, window.innerHeight * 0.35)
  const same = page === pageAt(x, window.innerHeight * 0.65)
  return same && page?.canSwipe?.() !== false ? page : undefined
}

const slides = (page: SwipePage) => (isNativeApp && !prefersReducedMotion() ? page.el() : undefined)

function slideInPage(page: SwipePage) {
  const top = slides(page)
  page.peek?.(top !== undefined)
  if (top) new Slide(page, top).play(1, 0, edgeBackDurationMs)
}

let closing: SwipePage | undefined

/** Closes a page by sliding it out where pages of the system do so. */
export function slideClosePage(page: SwipePage) {
  if (closing === page) return
  const top = slides(page)
  if (!top) return page.close()
  flushSync(() => page.peek?.(true))
  const slide = new Slide(page, top)
  closing = page
  slide.play(0, 1, edgeBackDurationMs, () => {
    closing = undefined
    flushSync(page.close)
    slide.end()
  })
}

/**
 * Lets a page slide in, and follow the edge swipe, while `enabled`. One with a key that was there before simply stays
 * where it is. The answer stays the same one and serves `slideClosePage`.
 */
export function useEdgeSwipePage(enabled: boolean, page: SwipePage, key?: string | number) {
  const latest = useRef(page)
  useLayoutEffect(() => {
    latest.current = page
  })
  const [stable] = useState<SwipePage>(() => ({
    el: () => latest.current.el(),
    under: () => latest.current.under(),
    canSwipe: () => latest.current.canSwipe?.() ?? true,
    peek: (on) => latest.current.peek?.(on),
    close: () => latest.current.close(),
  }))

  const entered = useRef<string | number>(undefined)
  useLayoutEffect(() => {
    const isNew = key === undefined || key !== entered.current
    entered.current = key
    if (!enabled) return
    if (isNew) slideInPage(stable)
    return isIos ? pushEdgeSwipePage(stable) : undefined
  }, [enabled, key])

  return stable
}
