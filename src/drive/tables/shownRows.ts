import { filterSortRows } from '#shared/tables/filterSort.ts'
import { cellValueOf } from './cellTexts.ts'
import type { CloudTable, CloudTableRow } from './cloudTable.ts'

const maxRenderedTableRows = 500

/**
 * The rows as the table's view has them, the first 500 only. Those that somebody is busy with stay in sight, whatever
 * the view says.
 */
export function shownRows(table: CloudTable, kept: ReadonlySet<string>) {
  const columns = new Map(table.columns.map((column) => [column.id, column]))
  const cellOf = (row: CloudTableRow, col: string) => {
    const column = columns.get(col)
    const value = column ? cellValueOf(row, column) : row.cells.get(col)
    return typeof value === 'object' ? value.name : value
  }
  // Where a column was deleted, no row would pass what is left of its filter.
  const filter = table.filter.filter(({ col }) => columns.has(col))
  const passing = filterSortRows(table.rows, cellOf, filter, table.sort)
  const rows = passing.slice(0, maxRenderedTableRows)
  const missing = kept.size > 0 ? table.rows.filter((row) => kept.has(row.id) && !rows.includes(row)) : []
  return { rows: [...rows, ...missing], isCut: passing.length > maxRenderedTableRows }
}
