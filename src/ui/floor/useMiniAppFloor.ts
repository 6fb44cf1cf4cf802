import { useState } from 'react'
import { Floor } from './Floor.ts'

/** The floor over what the caller draws. */
export function useMiniAppFloor() {
  const [floor] = useState(() => new Floor())
  return floor
}
