import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { scrollIntoBand } from '#ui/keyboard/focusedField.ts'
import { useStore } from '#ui/useStore.ts'
import { boxOf, type GridLayout } from './gridLayout.ts'
import { inCell, type TableEditing } from './TableEditing.ts'
import type { CellPlace } from './tableKind.ts'

export const headHeight = 44
/** How much of the grid the sheet for the look of a cell covers. */
export const lookSheetHeight = 330

function scrollToRow(view: HTMLElement, top: number, height: number, covered = 0) {
  const bottom = view.scrollTop + view.clientHeight - headHeight - covered
  view.scrollTop += scrollIntoBand({ top, bottom: top + height }, { top: view.scrollTop, bottom })
}

/**
 * Brings the cell that somebody is busy with into sight, above the keyboard too, and leaves it where it is when the
 * rows come in another order.
 */
export function useCellInSight(
  scroller: RefObject<HTMLElement | null>,
  editing: TableEditing,
  layout: GridLayout,
) {
  const busy = useStore(editing.busy, ({ now }) => inCell(now?.what))
  const cell = busy?.cell
  const box = cell && boxOf(layout, cell)
  const last = useRef<{ cell: CellPlace; top: number }>(undefined)

  const show = () => {
    const view = scroller.current
    if (!view || !box) return
    scrollToRow(view, box.top, box.height, busy?.kind === 'style' ? lookSheetHeight : 0)
    if (box.left === 0) return
    view.scrollLeft += scrollIntoBand(
      { top: box.left, bottom: box.left + box.width },
      { top: view.scrollLeft + layout.across[0]!.size, bottom: view.scrollLeft + view.clientWidth },
    )
  }

  useLayoutEffect(() => {
    if (!cell || !box) last.current = undefined
    else {
      if (last.current?.cell === cell) scroller.current!.scrollTop += box.top - last.current.top
      else show()
      last.current = { cell, top: box.top }
    }
  }, [cell, box?.top])

  const resized = useEffectEvent(show)
  useEffect(() => {
    const sizes = new ResizeObserver(() => resized())
    sizes.observe(scroller.current!)
    return () => sizes.disconnect()
  }, [scroller])
}

/** Shows the row that was added last, wherever the table's view puts it. */
export function useAddedRowInSight(
  scroller: RefObject<HTMLElement | null>,
  editing: TableEditing,
  layout: GridLayout,
) {
  const added = useStore(editing, ({ added }) => [...added].at(-1))
  const row = layout.down[layout.rows.findIndex(({ id }) => id === added)]
  const isThere = row !== undefined
  const show = useEffectEvent(() => row && scrollToRow(scroller.current!, row.start, row.size))
  useEffect(() => void show(), [added, isThere])
}
