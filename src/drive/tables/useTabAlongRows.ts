import { type RefObject, useEffect } from 'react'
import { flushSync } from 'react-dom'
import type { CellPlace } from './tableKind.ts'
import { cellAt } from './useCellPresses.ts'

/** Tab goes from cell to cell as the rows are told, though the first cell of each lies beside them. */
function tabAlongRows(event: KeyboardEvent, goOnIn: (cell: CellPlace) => void) {
  if (event.key !== 'Tab' || event.defaultPrevented) return
  const grid = event.currentTarget as HTMLElement
  // The browser tells of its scrolling with the next frame, and a quick key comes before that.
  flushSync(() => grid.dispatchEvent(new Event('scroll')))
  const cells = [...grid.querySelectorAll('[aria-owns]')]
    .flatMap((row) => row.getAttribute('aria-owns')!.split(' '))
    .map((id) => document.getElementById(id)?.querySelector('button'))
  const at = cells.indexOf(document.activeElement as HTMLButtonElement)
  const next = at >= 0 && cells[at + (event.shiftKey ? -1 : 1)]
  if (!next) return
  event.preventDefault()
  // The second cell of a row is to be in sight as well.
  if (next.closest('[role="rowheader"]')) grid.scrollLeft = 0
  next.focus()
  const wasWriting = event.target !== cells[at]
  if (wasWriting) goOnIn(cellAt(next)!)
}

/** The page's own listener: what was written in is gone by the time React would tell of the key. */
export function useTabAlongRows(grid: RefObject<HTMLElement | null>, goOnIn: (cell: CellPlace) => void) {
  useEffect(() => {
    const { current } = grid
    const pressed = (event: KeyboardEvent) => tabAlongRows(event, goOnIn)
    current?.addEventListener('keydown', pressed)
    return () => current?.removeEventListener('keydown', pressed)
  }, [grid, goOnIn])
}
