import { type RefObject, useContext, useEffect, useState } from 'react'
import { PaneActiveContext } from './back.ts'

/**
 * Which stretch of a long list has to be drawn, in pixels below its beginning: what is in sight of its scroller, and
 * about as much again before and behind that.
 */
export function useVisibleStretch(
  scroller: RefObject<HTMLElement | null>,
  list: RefObject<HTMLElement | null>,
) {
  const [stretch, setStretch] = useState(() => ({ top: 0, bottom: 2 * window.innerHeight }))
  const shown = useContext(PaneActiveContext)
  useEffect(() => {
    const [view, content] = [scroller.current, list.current]
    if (!shown || !view || !content) return
    const look = () => {
      const height = view.clientHeight
      if (!height) return
      const top = view.getBoundingClientRect().top - content.getBoundingClientRect().top
      setStretch((drawn) => {
        const isEnough = drawn.top <= Math.max(0, top - height / 2) && drawn.bottom >= top + 1.5 * height
        return isEnough ? drawn : { top: top - height, bottom: top + 2 * height }
      })
    }
    look()
    view.addEventListener('scroll', look, { passive: true })
    const sizes = new ResizeObserver(look)
    sizes.observe(view)
    sizes.observe(content)
    return () => {
      view.removeEventListener('scroll', look)
      sizes.disconnect()
    }
  }, [scroller, list, shown])
  return stretch
}
