import { type RefObject, useContext, useEffect } from 'react'
import { MiniAppFloorGestureContext } from './floorContext.ts'
import { watchPulls } from './watchPulls.ts'

/** Lets the page be pulled down by its list, where there is a floor above it. */
export function useMiniAppPullDown(list: RefObject<HTMLElement | null>) {
  const floor = useContext(MiniAppFloorGestureContext)
  useEffect(() => {
    if (floor && list.current) return watchPulls(list.current, floor)
  }, [floor, list])
}
