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
