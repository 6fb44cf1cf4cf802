import { oneLine } from '#shared/text/whitespace.ts'

/** Rows of cells; the first one is the head. They may differ in length. */
export type TableGrid = readonly (readonly string[])[]

const mostRows = 2001
const mostCells = 200
const widestSpan = 50
/** Reading more would hold the page up. */
const mostCharacters = 10_000_000

/** The first table in what was pasted; nothing for a text, or for a list in the form of a table. */
export function detectPastedTable(html: string): TableGrid | undefined {
  if (!/<table[\s>]/i.test(html)) return undefined
  const page = new DOMParser().parseFromString(html.slice(0, mostCharacters), 'text/html')
  const rows = [...(page.querySelector('table')?.querySelectorAll('tr') ?? [])]
    .slice(0, mostRows)
    .map(cellsOf)
  const filled = rows.filter((row) => row.some(Boolean))
  return filled.length >= 2 && filled.some((row) => row.length >= 2) ? rows : undefined
}

const cellsOf = (row: HTMLTableRowElement) =>
  [...row.cells]
    .slice(0, mostCells)
    .flatMap((cell) => [oneLine(cell.textContent), ...emptyCells(spanOf(cell) - 1)])
    .slice(0, mostCells)

const emptyCells = (count: number) => Array.from({ length: count }, () => '')

function spanOf(cell: HTMLTableCellElement) {
  const span = Number(cell.getAttribute('colspan')) || 1
  return Math.min(widestSpan, Math.max(1, Math.trunc(span)))
}

export const columnCount = (grid: TableGrid) => Math.max(...grid.map((row) => row.length))
