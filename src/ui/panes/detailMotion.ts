import { useLayoutEffect, useRef } from 'react'
import { motionEasing, prefersReducedMotion } from '../motion.ts'

/** Lets a newly shown detail column come in from the right, or from the left on the way back. */
function animateWideDetail(element: HTMLElement, backwards: boolean) {
  if (!element.animate || prefersReducedMotion()) return () => {}
  const [offset, clip] = backwards ? [-12, 'inset(0 0 0 12px)'] : [12, 'inset(0 12px 0 0)']
  const animation = element.animate(
    [
      { opacity: 0.78, transform: `translateX(${offset}px)`, clipPath: clip },
      { opacity: 1, transform: 'none', clipPath: 'inset(0)' },
    ],
    { id: 'wide-detail-enter', duration: 200, easing: motionEasing },
  )
  return () => animation.cancel()
}

export interface DetailView {
  /** Names what the detail column shows. */
  selection: unknown
  /** How far below the column's first level it stands. */
  depth: number
  visible: boolean
  /** A layout inside the column moves by itself. */
  nested: boolean
}

/** How the column enters for its next view, or undefined when it stands still. */
export function detailEntry(last: DetailView, next: DetailView): 'forward' | 'backward' | undefined {
  if (!last.visible || !next.visible || last.nested || next.nested) return
  if (last.selection === next.selection && last.depth === next.depth) return
  return next.depth < last.depth ? 'backward' : 'forward'
}

/** The detail column moves a little when it shows something else; `first` is what stood there before the first view. */
export function useDetailMotion(next: DetailView, detail: () => HTMLElement | null | undefined) {
  const last = useRef(next)
  useLayoutEffect(() => {
    const entry = detailEntry(last.current, next)
    last.current = next
    const element = entry && detail()
    if (element) return animateWideDetail(element, entry === 'backward')
  }, [next.selection, next.depth, next.visible, next.nested])
}
