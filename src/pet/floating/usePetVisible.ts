import { useEffect, useState } from 'react'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { isOverlayVisible, watchOverlays } from '#ui/screen/overlays.ts'

/** What the pet makes room for. It would lie over a menu too, and take the taps that are meant for that. */
const covering = '[aria-modal="true"], [data-hide-mobile-pet="true"], [role="menu"]'

/** Whether the pet shows: not over a dialog, and not while nobody looks. */
export function usePetVisible() {
  const [isCovered, setIsCovered] = useState(false)
  const [isPageSeen, setIsPageSeen] = useState(() => document.visibilityState === 'visible')
  const [isAppActive, setIsAppActive] = useState(true)
  useEffect(() => watchOverlays(covering, (overlays) => setIsCovered(overlays.some(isOverlayVisible))), [])
  useEffect(() => onAppActiveChange(setIsAppActive), [])
  useEffect(() => {
    const look = () => setIsPageSeen(document.visibilityState === 'visible')
    document.addEventListener('visibilitychange', look)
    return () => document.removeEventListener('visibilitychange', look)
  }, [])
  const isVisible = !isCovered && isPageSeen && isAppActive
  useEffect(() => {
    document.documentElement.dataset.mobilePetActive = isVisible ? '1' : '0'
  }, [isVisible])
  useEffect(
    () => () => {
      delete document.documentElement.dataset.mobilePetActive
    },
    [],
  )
  return isVisible
}
