import { useContext, useEffect, useLayoutEffect, useSyncExternalStore } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { isOverlayVisible, modalOverlaySelector, watchOverlays } from './overlays.ts'

let modalOverlayCount = 0
const listeners = new Set<() => void>()

/** Counts one modal more; the answer takes it back. */
function countModal() {
  change(1)
  return () => change(-1)
}

function change(step: number) {
  modalOverlayCount += step
  const { dataset } = document.documentElement
  if (modalOverlayCount > 0) dataset.duoNavigationModal = '1'
  else delete dataset.duoNavigationModal
  for (const listener of listeners) listener()
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const useModalOverlayCount = () => useSyncExternalStore(subscribe, () => modalOverlayCount)

/** Counts the caller as a modal over the page while `enabled` and its pane is shown. */
export function useDuoNavigationModal(enabled = true) {
  const open = useContext(PaneActiveContext) && enabled
  useLayoutEffect(() => (open ? countModal() : undefined), [open])
}

/** Counts one modal while any overlay of the page is visible. */
export function useModalOverlayWatch(enabled: boolean) {
  useEffect(() => {
    if (!enabled) return
    let takeBack: (() => void) | undefined
    const stop = watchOverlays(modalOverlaySelector, (overlays) => {
      const visible = overlays.some(isOverlayVisible)
      if (visible === (takeBack !== undefined)) return
      takeBack?.()
      takeBack = visible ? countModal() : undefined
    })
    return () => {
      stop()
      takeBack?.()
    }
  }, [enabled])
}
