import { useEffect, useRef } from 'react'

/**
 * For what closes a sheet or a page once an answer has come: it closes the one around this component only, and
 * nothing when that is gone and another one is open by then.
 */
export function useOwnClose(close: () => void) {
  const isHere = useRef(false)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])
  return () => {
    if (isHere.current) close()
  }
}
