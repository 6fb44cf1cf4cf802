import { useContext, useEffect, useRef } from 'react'
import { PaneActiveContext } from '#ui/layers/back.ts'

/** Gives a signal that ends when the pane around the caller is hidden or left: nothing is decided from out of sight. */
export function useWhileShown() {
  const shown = useContext(PaneActiveContext)
  const visit = useRef(new AbortController())
  useEffect(() => {
    if (!shown) return
    const controller = new AbortController()
    visit.current = controller
    return () => controller.abort()
  }, [shown])
  return () => visit.current.signal
}
