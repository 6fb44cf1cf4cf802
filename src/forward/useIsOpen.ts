import { useEffect, useRef } from 'react'

/** Tells after a wait whether the sheet is still there: closing it stops nothing. */
export function useIsOpen(): () => boolean {
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])
  return () => isOpen.current
}
