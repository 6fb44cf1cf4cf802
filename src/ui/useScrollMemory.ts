import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { keyValue } from '#platform/keyValue.ts'

const saveDelayMs = 150

/** Keeps how far a list is scrolled, over starts of the app as well. Without a key nothing is kept. */
export function useScrollMemory(
  scroller: RefObject<HTMLElement | null>,
  active: boolean,
  storageKey?: string,
) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useLayoutEffect(() => {
    const top = active && storageKey && Number(keyValue.get(storageKey))
    if (top && scroller.current) scroller.current.scrollTop = top
  }, [active, storageKey])
  useEffect(() => () => clearTimeout(timer.current), [active, storageKey])

  return {
    onScroll() {
      if (!active || !storageKey) return
      clearTimeout(timer.current)
      timer.current = setTimeout(() => {
        const top = Math.round(scroller.current?.scrollTop ?? 0)
        if (top > 0) keyValue.set(storageKey, String(top))
        else keyValue.remove(storageKey)
      }, saveDelayMs)
    },
  }
}
