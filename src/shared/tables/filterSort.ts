export interface TableFilter {
  col: string
  op: string
  value?: unknown
}

export interface TableSort {
  col: string
  dir: 'asc' | 'desc'
}

export interface CellValue {
  text: string
  empty: boolean
  /** The cell as a number, when it reads as one. */
  num?: number
}

/** A cell as filters and sorts see it. */
function cellValue(value: unknown): CellValue {
  if (value === undefined || value === null || value === '') return { text: '', empty: true }
  if (typeof value === 'boolean') return { text: String(value), empty: false, num: Number(value) }
  if (typeof value === 'number') return { text: String(value), empty: false, num: value }
  const text = String(value)
  const empty = text.trim() === ''
  const num = Number(text)
  return { text, empty, ...(!empty && Number.isFinite(num) && { num }) }
}

export const rowMatchesFilters = (
  filters: readonly (TableFilter | null | undefined)[],
  cellOf: (col: string) => unknown,
): boolean =>
  filters.every((filter) => typeof filter?.col === 'string' && matches(filter, cellOf(filter.col)))

function matches({ op, value }: TableFilter, cell: unknown): boolean {
  const c = cellValue(cell)
  const v = cellValue(value)
  switch (op) {
    case 'eq':
      return c.text === v.text
    case 'ne':
      return c.text !== v.text
    case 'contains':
      return c.text.toLowerCase().includes(v.text.toLowerCase())
    case 'empty':
      return c.empty
    case 'notempty':
      return !c.empty
    case 'gt':
      return c.num !== undefined && v.num !== undefined && c.num > v.num
    case 'lt':
      return c.num !== undefined && v.num !== undefined && c.num < v.num
    // A filter of a newer app must not make the table look empty.
    default:
      return true
  }
}

/** The rows that pass the filters, sorted by one column after the other; empty cells come last either way. */
export function filterSortRows<Row>(
  rows: readonly Row[],
  cellOf: (row: Row, col: string) => unknown,
  filters: readonly (TableFilter | null | undefined)[],
  sorts: readonly (TableSort | null | undefined)[],
): Row[] {
  const kept = rows.filter((row) => rowMatchesFilters(filters, (col) => cellOf(row, col)))
  const keys = sorts.filter((sort) => isSort(sort))
  if (keys.length === 0) return kept
  return kept
    .map((row) => ({ row, cells: keys.map(({ col }) => cellValue(cellOf(row, col))) }))
    .sort((a, b) => {
      for (const [at, { dir }] of keys.entries()) {
        const order = compareCells(a.cells[at]!, b.cells[at]!, dir)
        if (order !== 0) return order
      }
      return 0
    })
    .map(({ row }) => row)
}

const isSort = (sort: TableSort | null | undefined): sort is TableSort =>
  typeof sort?.col === 'string' && (sort.dir === 'asc' || sort.dir === 'desc')

const chinese = new Intl.Collator('zh')

function compareCells(a: CellValue, b: CellValue, dir: TableSort['dir']): number {
  if (a.empty || b.empty) return Number(a.empty) - Number(b.empty)
  const bothNumbers = a.num !== undefined && b.num !== undefined
  const order = bothNumbers ? Math.sign(a.num! - b.num!) : chinese.compare(a.text, b.text)
  return dir === 'desc' ? -order : order
}
