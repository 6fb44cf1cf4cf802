import { useEffect } from 'react'
import { isNativeApp } from '#platform/native.ts'
import { lightImpact } from '#platform/plugins/haptics.ts'
import { hapticOverlaySelector, isOverlayHidden, isOverlayVisible, watchOverlays } from './screen/overlays.ts'

/** Gives one light tap when the component appears. */
export function useOpenHaptic() {
  useEffect(() => void lightImpact(), [])
}

/** Picks the overlays that have appeared since the last look, the topmost one of them. */
export function newOverlays() {
  const announced = new WeakSet<Element>()
  return (overlays: readonly Element[]) => {
    for (const overlay of overlays) if (isOverlayHidden(overlay)) announced.delete(overlay)
    const fresh = overlays.filter((overlay) => !announced.has(overlay) && isOverlayVisible(overlay))
    for (const overlay of fresh) announced.add(overlay)
    return fresh.at(-1)
  }
}

/** Gives one light tap each time a sheet or dialog opens, anywhere in the app. */
export function useOverlayHaptics() {
  useEffect(() => {
    if (!isNativeApp) return
    let running = true
    const appeared = newOverlays()
    const stop = watchOverlays(hapticOverlaySelector, (overlays) => {
      const overlay = appeared(overlays)
      if (overlay) void lightImpact(() => running && overlay.isConnected && isOverlayVisible(overlay))
    })
    return () => {
      running = false
      stop()
    }
  }, [])
}
