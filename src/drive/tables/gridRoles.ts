/* How the grid is told to those who hear it: as one table, though only a part of it is drawn, and its first column beside the rows. */

const cellId = (grid: string, row: number, column: number) => `${grid}-${row}-${column}`

export const asTable = (name: string, rows: number, columns: number) => ({
  role: 'table',
  'aria-label': name,
  'aria-rowcount': rows + 1,
  'aria-colcount': columns,
})

export const asHead = { role: 'row', 'aria-rowindex': 1 }

export const asColumnName = (column: number) => ({ role: 'columnheader', 'aria-colindex': column + 1 })

/** A row with these of its cells. */
export const asRow = (grid: string, row: number, columns: readonly number[]) => ({
  role: 'row',
  'aria-rowindex': row + 2,
  'aria-owns': columns.map((column) => cellId(grid, row, column)).join(' '),
})

export const asCell = (grid: string, row: number, column: number) => ({
  role: column === 0 ? 'rowheader' : 'cell',
  id: cellId(grid, row, column),
  'aria-colindex': column + 1,
})
