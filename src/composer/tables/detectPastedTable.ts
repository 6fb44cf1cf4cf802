import { isBlank, oneLine } from '#shared/text/whitespace.ts'

/** Rows of cells; the first one is the head. They may differ in length. */
export type TableGrid = readonly (readonly string[])[]

const mostRows = 2001
const mostCells = 200
const widestSpan = 50
/** Reading more would hold the page up. */
const mostCharacters = 10_000_000

/** The table that was pasted; nothing for a text, be it around a table or a list in the form of one. */
export function detectPastedTable(html: string): TableGrid | undefined {
  if (!/<table[\s>]/i.test(html)) return undefined
  const page = new DOMParser().parseFromString(html.slice(0, mostCharacters), 'text/html')
  const table = page.querySelector('table')
  const rows = table ? readTable(table) : []
  for (const known of [table, ...page.querySelectorAll('style, script')]) known?.remove()
  if (!isBlank(page.body.textContent)) return undefined
  const filled = rows.filter((row) => row.some(Boolean))
  return filled.length >= 2 && filled.some((row) => row.length >= 2) ? rows : undefined
}

/** Reads a table of a page that nobody sees, and changes it. */
export function readTable(table: HTMLTableElement): TableGrid {
  // What stands on lines of its own in a cell would run together.
  for (const line of table.querySelectorAll('br, div, li, p, td td')) {
    line.before(' ')
    line.after(' ')
  }
  return gridOf([...table.querySelectorAll('tr')].slice(0, mostRows))
}

function gridOf(rows: readonly HTMLTableRowElement[]): TableGrid {
  /** How many more rows the cells from above take in each column. A cell ends with its part of the table. */
  const taken = new Map<Node | null, number[]>()
  return rows.map((row) => {
    const above = taken.get(row.parentNode) ?? []
    const below = above.map((rows) => Math.max(0, rows - 1))
    taken.set(row.parentNode, below)
    const texts: string[] = []
    const skipTaken = () => {
      while (above[texts.length]) texts.push('')
    }
    for (const cell of [...row.cells].slice(0, mostCells)) {
      skipTaken()
      if (texts.length >= mostCells) break
      const rowsBelow = spanOf(cell, 'rowspan', mostRows) - 1
      for (let column = 0; column < spanOf(cell, 'colspan', widestSpan); column++) {
        if (rowsBelow) below[texts.length] = rowsBelow
        texts.push(column ? '' : oneLine(cell.textContent))
      }
    }
    skipTaken()
    return texts.slice(0, mostCells)
  })
}

function spanOf(cell: HTMLTableCellElement, direction: 'colspan' | 'rowspan', most: number) {
  const span = Number(cell.getAttribute(direction)) || 1
  return Math.min(most, Math.max(1, Math.trunc(span)))
}

export const columnCount = (grid: TableGrid) => Math.max(...grid.map((row) => row.length))
