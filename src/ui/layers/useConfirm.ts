import { useContext, useLayoutEffect, useRef } from 'react'
import { PaneActiveContext } from './back.ts'
import { type ConfirmOptions, confirmDialog } from './confirmDialog.tsx'

export type Confirm = (options: Omit<ConfirmOptions, 'until'>) => Promise<boolean>

/**
 * A `confirmDialog` that closes, with a no, once the component that asks is gone or out of sight, or what it is `about`
 * has changed.
 */
export function useConfirm(about?: unknown): Confirm {
  const shown = useContext(PaneActiveContext)
  const stay = useRef(AbortSignal.abort())
  useLayoutEffect(() => {
    const begun = new AbortController()
    stay.current = begun.signal
    return () => begun.abort()
  }, [shown, about])
  return (options) => confirmDialog({ ...options, until: stay.current })
}
