import { useEffect, useState } from 'react'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'

/** A value that may lag behind a little, for what takes long to draw while somebody types. */
export function useBetweenKeys<Value>(value: Value): Value {
  const [settled, setSettled] = useState(value)
  useEffect(() => betweenKeys(() => setSettled(value)), [value])
  return settled
}
