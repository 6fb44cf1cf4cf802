import { type MouseEvent, type PointerEvent, useEffect, useState } from 'react'
import { LongPress } from '#ui/gestures/LongPress.ts'
import { isMenuKey } from '#ui/gestures/useLongPress.ts'
import type { CellPlace } from './tableKind.ts'

const holdMs = 480

export const cellAt = (target: EventTarget): CellPlace | undefined => {
  const { col, row } = (target as Element).closest<HTMLElement>('[data-row]')?.dataset ?? {}
  return row !== undefined && col !== undefined ? { row, col } : undefined
}

interface Presses {
  tap: (cell: CellPlace) => void
  /** A long press, the right mouse button and the menu key. */
  hold: (cell: CellPlace) => void
}

/** Props of a grid: its thousands of cells listen to nothing themselves. */
export function useCellPresses({ hold, tap }: Presses) {
  const [press] = useState(() => {
    const holding = new LongPress(holdMs)
    return { holding, cell: undefined as CellPlace | undefined }
  })
  useEffect(() => press.holding.cancel, [press])
  return {
    onPointerDown(event: PointerEvent) {
      const cell = cellAt(event.target)
      press.holding.cancel()
      press.cell = cell
      if (cell && event.isPrimary && event.button === 0) press.holding.begin(event, () => hold(cell))
    },
    onPointerMove: press.holding.move,
    onPointerUp: press.holding.end,
    onPointerCancel: press.holding.cancel,
    onPointerLeave: press.holding.cancel,
    onClick(event: MouseEvent) {
      // What is being written is taken over as the finger goes down, and the rows may be sorted anew.
      const cell = event.detail > 0 ? press.cell : cellAt(event.target)
      if (cell) tap(cell)
    },
    onContextMenu(event: MouseEvent) {
      const cell = cellAt(event.target)
      if (!cell) return
      event.preventDefault()
      if (event.button !== 2 && !isMenuKey(event)) return
      press.holding.cancel()
      hold(cell)
    },
  }
}
