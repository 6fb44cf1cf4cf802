import { type RefObject, useEffect, useState } from 'react'
import { archiveTurnValue } from './turns.ts'

/** Where people read: so far down the thread. */
const readingLine = 0.36

/** The place of what is being read, looked for anew when the list moves or, with another key, draws other rows. */
export function useActiveTurn(
  scroller: RefObject<HTMLElement | null>,
  enabled: boolean,
  revisionKey: string,
) {
  const [active, setActive] = useState<number>()
  useEffect(() => {
    const element = scroller.current
    if (!enabled || !element) return
    let frame = 0
    const look = () => {
      frame = 0
      if (element.clientHeight > 0) setActive(readPlace(element))
    }
    const schedule = () => {
      frame ||= requestAnimationFrame(look)
    }
    schedule()
    element.addEventListener('scroll', schedule, { passive: true })
    return () => {
      element.removeEventListener('scroll', schedule)
      cancelAnimationFrame(frame)
    }
  }, [scroller, enabled, revisionKey])
  return active
}

function readPlace(scroller: HTMLElement) {
  const { top, height } = scroller.getBoundingClientRect()
  const line = top + height * readingLine
  const rows = [...scroller.querySelectorAll<HTMLElement>('[data-mi], [data-archive-idx]')]
  const isAbove = (row: HTMLElement) => row.getBoundingClientRect().top <= line
  const row = rows[Math.max(0, firstNot(rows, isAbove) - 1)]
  if (!row) return undefined
  const { mi, archiveIdx } = row.dataset
  return archiveIdx === undefined ? Number(mi) : archiveTurnValue(Number(archiveIdx))
}

/** Rows lie one below the other, so a few measures find the place, however many there are. */
function firstNot<Item>(items: readonly Item[], test: (item: Item) => boolean) {
  let [from, to] = [0, items.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (test(items[middle]!)) from = middle + 1
    else to = middle
  }
  return from
}
