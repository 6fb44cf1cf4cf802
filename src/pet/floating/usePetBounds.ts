/*
 * Measures the window, its insets and the keyboard, and keeps the pet's bounds up to date in React
 * state. Window and viewport events as well as attribute changes on the root element lead to the
 * same new measurement.
 */
import { useEffect, useState } from 'react'
import { sameJson } from '#shared/sameJson.ts'
import { duoRailSide, isDuoDisplayDevice } from '#ui/screen/duoDisplay.ts'
import { readSafeAreaInsets } from '#ui/theme/safeArea.ts'
import { type PetBounds, petBounds } from './petBounds.ts'

interface AllBounds {
  /** Between the insets. */
  content: PetBounds
  /** Between the insets, and beside the navigation where that stands at a side. */
  drag: PetBounds
}

function measure(width: number, height: number): AllBounds {
  const insets = readSafeAreaInsets()
  const { visualViewport } = window
  const visualTop = visualViewport?.offsetTop ?? 0
  // The keyboard's height comes from an inline style of the root element; an empty or unreadable
  // value counts as 0. A viewport pushed down by 100 and 500 high ends at 600.
  const room = {
    width: window.innerWidth,
    height: window.innerHeight,
    insets,
    keyboard: Number.parseFloat(document.documentElement.style.getPropertyValue('--kb')) || 0,
    visualTop,
    visualBottom: visualViewport ? visualTop + visualViewport.height : window.innerHeight,
    pet: { width, height },
  }
  const rail = duoRailSide(insets, isDuoDisplayDevice())
  return { content: petBounds(room), drag: petBounds({ ...room, rail }) }
}

/** Follows the window, the keyboard and the navigation. */
export function usePetBounds(width: number, height: number): AllBounds {
  const [bounds, setBounds] = useState(() => measure(width, height))
  useEffect(() => {
    const look = () =>
      setBounds((before) => {
        const now = measure(width, height)
        // Handing back the old object lets React skip the render when nothing has changed, which
        // matters as scrolling and style changes call this often.
        return sameJson(before, now) ? before : now
      })
    // The state was measured for the first size, so a new width or height needs another look at
    // once.
    look()
    const ended = new AbortController()
    const { signal } = ended
    window.addEventListener('resize', look, { signal })
    window.addEventListener('orientationchange', look, { signal })
    window.visualViewport?.addEventListener('resize', look, { signal })
    window.visualViewport?.addEventListener('scroll', look, { signal })
    // No window event tells of a changed style or attribute on the root element.
    const root = new MutationObserver(look)
    root.observe(document.documentElement, {
      attributeFilter: ['style', 'class', 'data-duo', 'data-duo-rail'],
    })
    return () => {
      ended.abort()
      root.disconnect()
    }
  }, [width, height])
  return bounds
}
