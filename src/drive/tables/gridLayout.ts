import { cellValueOf, readCellText } from './cellTexts.ts'
import type { CloudTableColumn, CloudTableRow } from './cloudTable.ts'
import type { CellPlace } from './tableKind.ts'

/** A stretch of the grid, in pixels from its beginning. */
export interface Stretch {
  start: number
  size: number
}

const narrowest = 68
const widest = 200
/** On a phone the first column, which stands still, leaves room for the others. */
const widestFirst = 134
/** Widths grow in steps, so that a few letters more don't push the columns beside them away. */
const widthStep = 22
const emptyWidths: Partial<Record<CloudTableColumn['type'], number>> = { text: 112, date: 112, person: 90 }
const wideLetter = 14
const narrowLetter = 8
const cellPadding = 26
const chipPadding = 28

const lowest = 44
const lineHeight = 20
const mostLines = 6

/** About as wide as a text is drawn, without asking the browser for each of ten thousand cells. */
function widthOf(text: string) {
  let width = 0
  for (let at = 0; at < text.length && width < widest; at++)
    width += text.charCodeAt(at) >= 0x2e80 ? wideLetter : narrowLetter
  return width
}

const contentWidth = (row: CloudTableRow, column: CloudTableColumn) =>
  widthOf(readCellText(row, column)) +
  (column.type === 'select' || column.type === 'person' ? chipPadding : 0)

/** So many rows say how wide their columns are. */
const measuredRows = 100

function columnStretches(
  columns: readonly CloudTableColumn[],
  rows: readonly CloudTableRow[],
  isWide: boolean,
): Stretch[] {
  const measured = rows.slice(0, measuredRows)
  let start = 0
  return columns.map((column, at) => {
    let wanted = widthOf(column.type === 'formula' ? `${column.name} ƒ` : column.name)
    for (const row of measured) {
      if (wanted >= widest) break
      wanted = Math.max(wanted, contentWidth(row, column))
    }
    const steps = Math.ceil((wanted + cellPadding - narrowest) / widthStep)
    const size = Math.min(
      at === 0 && !isWide ? widestFirst : widest,
      Math.max(emptyWidths[column.type] ?? narrowest, narrowest + steps * widthStep),
    )
    start += size
    return { start: start - size, size }
  })
}

/** How many lines the highest cell has, as far as they are shown. */
function linesOf(row: CloudTableRow, texts: readonly CloudTableColumn[]) {
  let most = 1
  for (const column of texts) {
    const value = cellValueOf(row, column)
    if (typeof value !== 'string') continue
    let lines = 1
    for (let at = value.indexOf('\n'); at >= 0 && lines < mostLines; at = value.indexOf('\n', at + 1)) lines++
    most = Math.max(most, lines)
  }
  return most
}

function rowStretches(rows: readonly CloudTableRow[], columns: readonly CloudTableColumn[]): Stretch[] {
  const texts = columns.filter(({ type }) => type === 'text' || type === 'formula')
  let start = 0
  return rows.map((row) => {
    const size = lowest + (linesOf(row, texts) - 1) * lineHeight
    start += size
    return { start: start - size, size }
  })
}

const endOf = (stretches: readonly Stretch[]) => {
  const last = stretches.at(-1)
  return last ? last.start + last.size : 0
}

/** Where everything in the grid lies. */
export interface GridLayout {
  columns: readonly CloudTableColumn[]
  rows: readonly CloudTableRow[]
  across: readonly Stretch[]
  down: readonly Stretch[]
  width: number
  height: number
}

export function gridLayout(
  columns: readonly CloudTableColumn[],
  rows: readonly CloudTableRow[],
  isWide: boolean,
): GridLayout {
  const [across, down] = [columnStretches(columns, rows, isWide), rowStretches(rows, columns)]
  return { columns, rows, across, down, width: endOf(across), height: endOf(down) }
}

export interface Box {
  left: number
  top: number
  width: number
  height: number
}

/** Where a cell lies, unless it isn't in the grid. */
export function boxOf({ across, columns, down, rows }: GridLayout, { col, row }: CellPlace): Box | undefined {
  const column = across[columns.findIndex(({ id }) => id === col)]
  const line = down[rows.findIndex(({ id }) => id === row)]
  if (!column || !line) return
  return { left: column.start, top: line.start, width: column.size, height: line.size }
}
