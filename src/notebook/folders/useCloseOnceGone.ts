import { useEffect } from 'react'
import type { NotebookDesk } from '../open/NotebookDesk.ts'

/** Closes the open sheet when its note is gone or locked by now, such as by another device. */
export function useCloseOnceGone(desk: NotebookDesk, isGone: boolean) {
  useEffect(() => {
    if (isGone) desk.closeSheet()
  }, [desk, isGone])
}
