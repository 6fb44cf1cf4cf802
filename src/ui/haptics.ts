import { useEffect } from 'react'
import { isNativeApp } from '#platform/native.ts'
import { lightImpact } from '#platform/plugins/haptics.ts'
import { openLayers } from './layers/openLayers.ts'

/** Gives one light tap when the component appears. */
export function useOpenHaptic() {
  useEffect(() => void lightImpact(), [])
}

/** Gives one light tap each time a sheet or question opens, anywhere in the app. */
export function useOverlayHaptics() {
  useEffect(() => {
    if (!isNativeApp) return
    let felt = openLayers.snapshot().layers
    return openLayers.subscribe(() => {
      const { layers } = openLayers.snapshot()
      const fresh = layers.findLast((layer) => layer.kind === 'sheet' && !felt.includes(layer))
      felt = layers
      if (fresh) void lightImpact(() => openLayers.snapshot().layers.includes(fresh))
    })
  }, [])
}
