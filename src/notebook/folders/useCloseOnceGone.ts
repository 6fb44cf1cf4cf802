import { useEffect } from 'react'
import type { Close } from '#ui/layers/Over.tsx'

/** Closes a sheet when its note is gone or locked by now, such as by another device. */
export function useCloseOnceGone(close: Close, isGone: boolean) {
  useEffect(() => {
    if (isGone) close()
  }, [close, isGone])
}
