import { type RefObject, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'

const isKeyboardOpen = () => getKeyboardState().open

/** The width that the paper had before the keyboard came: it stays legible, and moves instead of shrinking. */
export function useSteadyWidth(sheet: RefObject<HTMLElement | null>): number | undefined {
  const isOpen = useSyncExternalStore(subscribeKeyboardState, isKeyboardOpen)
  const [width, setWidth] = useState<number>()
  useLayoutEffect(() => {
    const sizes = new ResizeObserver(([entry]) => {
      if (!isKeyboardOpen()) setWidth(entry!.contentRect.width)
    })
    sizes.observe(sheet.current!)
    return () => sizes.disconnect()
  }, [sheet])
  return isOpen ? width : undefined
}
