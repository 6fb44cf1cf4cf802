import { useSyncExternalStore } from 'react'
import type { ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'
import { webMiniAppScreen } from '#ui/screen/screenState.ts'

function watchWindow(listener: () => void) {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

/**
 * How the app is held. In a browser it lies only if window and screen both do: a window may stand upright on a screen
 * that lies, and over a keyboard it is flat on a phone that stands.
 */
export function useHeldOrientation(screen: ScreenLeaseState | undefined) {
  const isFlat = useSyncExternalStore(watchWindow, () => innerWidth > innerHeight)
  const { orientation, supported } = screen ?? webMiniAppScreen()
  return supported || isFlat ? orientation : 'portrait'
}
