/*
 * Works out from scroll measurements which sides hide content, and keeps two attributes on a
 * scroller in step with that. Scrolling, resizing and changes of the direct children lead back to
 * the same calculation.
 */
import './sidewaysOverflow.css'

interface Measures {
  scrollWidth: number
  clientWidth: number
  scrollLeft: number
  isRightToLeft: boolean
}

/** On which sides there is more than can be seen. */
export function sidewaysOverflow({ scrollWidth, clientWidth, scrollLeft, isRightToLeft }: Measures) {
  const most = Math.max(0, scrollWidth - clientWidth)
  // Right-to-left scrolling runs from 0 down to negative values, hence the sign change; the clamp
  // absorbs overscroll at both ends.
  const position = Math.min(most, Math.max(0, isRightToLeft ? -scrollLeft : scrollLeft))
  const start = clientWidth > 0 && position > 1
  // A hidden scroller has a width of 0, so its whole content would otherwise count as overflow.
  const end = clientWidth > 0 && most - position > 1
  return isRightToLeft ? { left: end, right: start } : { left: start, right: end }
}

/** Marks a scroller with `data-overflow-left` and `data-overflow-right` as long as there is more on that side. */
export function markSidewaysOverflow(scroller: HTMLElement | null) {
  if (!scroller) return
  const mark = () => {
    const isRightToLeft = getComputedStyle(scroller).direction === 'rtl'
    const { scrollWidth, clientWidth, scrollLeft } = scroller
    const { left, right } = sidewaysOverflow({ scrollWidth, clientWidth, scrollLeft, isRightToLeft })
    scroller.toggleAttribute('data-overflow-left', left)
    scroller.toggleAttribute('data-overflow-right', right)
  }
  const sizes = new ResizeObserver(mark)
  const follow = () => {
    // Starting over drops removed children, and observing again reports the sizes, which runs
    // `mark`.
    sizes.disconnect()
    for (const element of [scroller, ...scroller.children]) sizes.observe(element)
  }
  const children = new MutationObserver(follow)
  children.observe(scroller, { childList: true })
  scroller.addEventListener('scroll', mark, { passive: true })
  follow()
  mark()
  return () => {
    sizes.disconnect()
    children.disconnect()
    scroller.removeEventListener('scroll', mark)
  }
}
