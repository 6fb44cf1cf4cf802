import { useEffect, useState } from 'react'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { useAnyLayerOpen } from '#ui/layers/openLayers.ts'

/** Whether the pet shows: not over a dialog or menu, whose taps it would take, and not while nobody looks. */
export function usePetVisible() {
  const isCovered = useAnyLayerOpen()
  const [isPageSeen, setIsPageSeen] = useState(() => document.visibilityState === 'visible')
  const [isAppActive, setIsAppActive] = useState(true)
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
