import { type ReactNode, useEffect, useState } from 'react'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'

interface Props {
  /** It is in sight, or about to be. */
  isSeen: boolean
  height: number
  children: ReactNode
}

/** Out of sight a new row only takes its room until those in sight are on the screen. */
export function RowAhead({ isSeen, height, children }: Props) {
  const [isDrawn, setIsDrawn] = useState(isSeen)
  if (isSeen && !isDrawn) setIsDrawn(true)
  useEffect(() => {
    if (!isDrawn) return betweenKeys(() => setIsDrawn(true))
  }, [isDrawn])
  return isDrawn ? children : <div style={{ height }} />
}
