/** So far from the end its reader still counts as being there. */
const nearEndPx = 8

/** A `ref` that keeps a scroller with one child at its end, until somebody scrolls away from it. */
export function keepAtEnd(scroller: HTMLElement | null) {
  if (!scroller) return
  let isFollowed = true
  /** When it was last looked at: a scroll is told later, when more may have come. */
  let end = 0
  const follow = () => {
    end = scroller.scrollHeight - scroller.clientHeight
    if (end <= 0) isFollowed = true
    if (isFollowed) scroller.scrollTop = end
  }
  const scrolled = () => {
    isFollowed = end - scroller.scrollTop <= nearEndPx
  }
  const sizes = new ResizeObserver(follow)
  sizes.observe(scroller)
  if (scroller.firstElementChild) sizes.observe(scroller.firstElementChild)
  scroller.addEventListener('scroll', scrolled, { passive: true })
  return () => {
    sizes.disconnect()
    scroller.removeEventListener('scroll', scrolled)
  }
}
