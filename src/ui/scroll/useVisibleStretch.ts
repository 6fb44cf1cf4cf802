import { type RefObject, useContext, useEffect, useState } from 'react'
import { PaneActiveContext } from '../layers/back.ts'

/** It moves so far at a time: each move costs something, and so does each row. */
const stepPx = 256

/**
 * Which stretch of a long list has to be drawn, in pixels below its beginning: what is in sight of its scroller, and
 * half as much again before and behind that. Until the next step nothing beyond `seen` comes in sight.
 */
export function useVisibleStretch(
  scroller: RefObject<HTMLElement | null>,
  list: RefObject<HTMLElement | null>,
) {
  const [stretch, setStretch] = useState(() => ({
    top: 0,
    bottom: 1.5 * window.innerHeight,
    seen: { top: 0, bottom: window.innerHeight },
  }))
  const shown = useContext(PaneActiveContext)
  useEffect(() => {
    const [view, content] = [scroller.current, list.current]
    if (!shown || !view || !content) return
    const look = () => {
      const height = view.clientHeight
      if (!height) return
      const start = view.getBoundingClientRect().top - content.getBoundingClientRect().top
      const top = Math.floor((start - height / 2) / stepPx) * stepPx
      const bottom = top + Math.ceil((2 * height) / stepPx + 1) * stepPx
      const seen = { top: top + height / 2, bottom: top + 1.5 * height + stepPx }
      setStretch((drawn) => (drawn.top === top && drawn.bottom === bottom ? drawn : { top, bottom, seen }))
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
