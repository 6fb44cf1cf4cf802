import { type RefObject, useEffect } from 'react'
import { flushSync } from 'react-dom'
import { isComposingKey } from '#ui/composingKey.ts'
import type { TableEditing } from './TableEditing.ts'
import { cellAt } from './useCellPresses.ts'

/** Tab goes from cell to cell as the rows are told, though the first cell of each lies beside them. */
function tabAlongRows(event: KeyboardEvent, { goOnIn, writtenIn }: TableEditing) {
  if (event.key !== 'Tab' || isComposingKey(event)) return
  const grid = event.currentTarget as HTMLElement
  // The browser tells of its scrolling with the next frame, and a quick key comes before that.
  flushSync(() => grid.dispatchEvent(new Event('scroll')))
  const cells = [...grid.querySelectorAll('[aria-owns]')]
    .flatMap((row) => row.getAttribute('aria-owns')!.split(' '))
    .map((id) => document.getElementById(id)?.querySelector('button'))
  const written = writtenIn()
  const at = cells.findIndex((cell) => {
    if (!written || !cell) return cell === document.activeElement
    const { col, row } = cellAt(cell)!
    return col === written.col && row === written.row
  })
  const next = at >= 0 && cells[at + (event.shiftKey ? -1 : 1)]
  if (!next) return
  // The second cell of a row is to be in sight as well.
  if (next.closest('[role="rowheader"]')) grid.scrollLeft = 0
  const place = cellAt(next)!
  next.focus()
  if (written) flushSync(() => goOnIn(place))
  // Where the next cell has gone with its row and takes no letters, the browser goes on to what stands there now.
  if (!next.isConnected && !writtenIn()) return
  event.preventDefault()
  event.stopPropagation()
}

/** Hears of the key before the field does: what was written in it may sort or filter its row away as soon as it is left. */
export function useTabAlongRows(grid: RefObject<HTMLElement | null>, editing: TableEditing) {
  useEffect(() => {
    const { current } = grid
    const pressed = (event: KeyboardEvent) => tabAlongRows(event, editing)
    current?.addEventListener('keydown', pressed, true)
    return () => current?.removeEventListener('keydown', pressed, true)
  }, [grid, editing])
}
