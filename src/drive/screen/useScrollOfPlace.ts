import { type RefObject, useLayoutEffect, useState } from 'react'

/** Shows each place from its top, and one to which the user returns where they left it, if it is there at once. */
export function useScrollOfPlace(scroller: RefObject<HTMLElement | null>, place: string) {
  const [tops] = useState(() => new Map<string, number>())
  useLayoutEffect(() => {
    if (scroller.current) scroller.current.scrollTop = tops.get(place) ?? 0
  }, [scroller, tops, place])
  return () => void (scroller.current && tops.set(place, scroller.current.scrollTop))
}
