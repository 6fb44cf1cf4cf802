import { useEffect, useRef } from 'react'
import { type ConfirmOptions, confirmDialog } from './confirmDialog.tsx'

/** A `confirmDialog` that closes, with a no, once the component that asks is gone. */
export function useConfirm() {
  const life = useRef<AbortController>(undefined)
  useEffect(() => {
    const begun = new AbortController()
    life.current = begun
    return () => begun.abort()
  }, [])
  return (options: Omit<ConfirmOptions, 'until'>) =>
    confirmDialog({ ...options, ...(life.current && { until: life.current.signal }) })
}
