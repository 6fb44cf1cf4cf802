import type { RowSpan } from './GridRows.ts'

/** How the cells of the grid lie. */
export interface GridMetrics {
  width: number
  cols: number
  cell: number
  /** From one row to the next. */
  rowH: number
}

export const gridGap = 2
const wideFrom = 720

export function gridMetrics(available: number): GridMetrics {
  const width = available > 0 && Number.isFinite(available) ? available : 0
  const cols = width >= wideFrom ? 6 : 4
  const cell = Math.max(0, (width - (cols - 1) * gridGap) / cols)
  return { width, cols, cell, rowH: cell + gridGap }
}

/** The place of a scrolled grid: how far its page has moved, how much of it is seen, and what stands above it. */
export interface GridPlace {
  top: number
  height: number
  above: number
}

/** The rows on screen, and those so many screens above and below. */
export function rowRange(
  { top, height, above }: GridPlace,
  overscan: number,
  rowH: number,
  rows: number,
): RowSpan {
  if (!rows || !rowH) return { first: 0, last: 0 }
  const low = Math.max(0, top - above - overscan * height)
  const high = Math.max(0, top - above + height + overscan * height)
  const first = Math.min(rows, Math.floor(low / rowH))
  return { first, last: Math.min(rows, Math.max(first, Math.ceil(high / rowH))) }
}

/**
 * How far to scroll so that the row at the top of the screen stays there, though its items have moved down by
 * `inserted` places or lie in other columns now.
 */
export function keptTop(
  { top, above }: Pick<GridPlace, 'top' | 'above'>,
  before: GridMetrics,
  now: GridMetrics,
  inserted = 0,
) {
  const offset = top - above
  if (offset <= 0 || !before.rowH) return top
  const row = Math.floor(offset / before.rowH)
  const part = (offset - row * before.rowH) / before.rowH
  return above + (Math.floor((row * before.cols + inserted) / now.cols) + part) * now.rowH
}
