import { useEffect, useState } from 'react'

/** Something that is so for a moment only; each call of the function begins that moment anew. */
export function useBriefly(ms: number): [isSo: boolean, begin: () => void] {
  const [times, setTimes] = useState(0)
  useEffect(() => {
    if (times === 0) return
    const timer = setTimeout(() => setTimes(0), ms)
    return () => clearTimeout(timer)
  }, [times, ms])
  return [times > 0, () => setTimes((before) => before + 1)]
}
