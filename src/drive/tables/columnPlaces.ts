import type { CloudTableColumn } from './cloudTable.ts'

/** Where a column goes that moves one place to the left (-1) or right (1): just past its neighbour. */
export function placePast(columns: readonly CloudTableColumn[], id: string, direction: -1 | 1) {
  const target = columns.findIndex((column) => column.id === id) + direction
  const neighbour = columns[target]
  if (!neighbour) return
  const past = neighbour.ord ?? target + 1
  const next = columns[target + direction]?.ord
  return next === undefined ? past + direction : (past + next) / 2
}

/** The columns once one of them has its new place. */
export function withMoved(columns: readonly CloudTableColumn[], id: string, ord: number) {
  const moved = columns.find((column) => column.id === id)
  if (!moved) return columns
  const others = columns.filter((column) => column !== moved)
  const next = others.findIndex((column) => (column.ord ?? columns.indexOf(column) + 1) > ord)
  const place = next < 0 ? others.length : next
  return [...others.slice(0, place), { ...moved, ord }, ...others.slice(place)]
}
