import { useEffect, useRef, useState } from 'react'
import { useIm } from '../../Im.ts'

/** Why the relay didn't take what was typed: it stands beside the field, or in the notices once that is gone. */
export function useRefusal() {
  const { notice } = useIm().messaging
  const [error, setError] = useState('')
  const isHere = useRef(false)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])
  const tell = (problem = '') => {
    setError(problem)
    if (problem && !isHere.current) notice.showImNotice(problem)
  }
  return { error, tell }
}
