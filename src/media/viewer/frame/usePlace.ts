import { useState } from 'react'

export interface ShownPage {
  /** Which picture it is; the same one may get another number when older ones come before it. */
  key: string | number
  index: number
}

/** Far enough from the old place that nothing of its neighbours is taken over. */
const elsewhere = 10

/** Where the shown page lies in the row of all pages seen so far, so that a neighbour moves in with its picture. */
export function usePlace({ key, index }: ShownPage) {
  const [shown, setShown] = useState({ key, index, place: 0 })
  if (shown.key === key && shown.index === index) return shown.place
  const step = index - shown.index
  const way = shown.key === key ? 0 : Math.abs(step) === 1 ? step : elsewhere
  const now = { key, index, place: shown.place + way }
  setShown(now)
  return now.place
}
