import type { RangedSource } from '../archive/RangedSource.ts'
import { builtInFormat } from './builtInFormat.ts'
import { formatNumber } from './numberFormat.ts'
import { type Cell, readCells } from './readCells.ts'
import { readSharedStrings } from './readSharedStrings.ts'
import { readWorkbookParts, sheetTarget, type WorkbookParts } from './readWorkbookParts.ts'

export const sheetPartsCap = 128 * 1024 * 1024

export interface SheetPage {
  sheetNames: string[]
  /** Which of them this is. */
  sheet: number
  /** All as long as the page is broad. */
  rows: string[][]
  /** Their numbers in the file, where some may be hidden. */
  numbers: number[]
  /** There is more in the sheet. */
  clipped: boolean
  total: { rows: number; cols: number }
  offset: number
  colOffset: number
  /** It has pictures, charts or boxes, which aren't read. */
  isIllustrated: boolean
}

interface PageRequest {
  sheet?: number
  /** The first row and column; the page that holds them is read. */
  offset?: number
  colOffset?: number
  page: { rows: number; cols: number }
  /** How much of the sheet, and of its texts, is unpacked at most. */
  cap?: number
}

const pageStart = (offset: number, size: number) => Math.max(0, Math.floor(offset / size) * size)

/** Reads a part of one sheet of an .xlsx file as texts, without holding the whole sheet. */
export async function readXlsxPage(
  source: RangedSource,
  { sheet: wanted = 0, offset = 0, colOffset = 0, page, cap = sheetPartsCap }: PageRequest,
): Promise<SheetPage> {
  const workbook = await readWorkbookParts(source)
  const sheet = Math.min(Math.max(0, wanted), workbook.sheets.length - 1)
  const window = {
    ...page,
    offset: pageStart(offset, page.rows),
    colOffset: pageStart(colOffset, page.cols),
  }
  const { cells, total, rows, isIllustrated, isCalculated } = await readCells(
    source,
    sheetTarget(workbook, sheet),
    window,
    cap,
  )
  const strings = await readSharedStrings(source, sharedIn(cells), cap)

  const shown = {
    rows: Math.min(Math.max(0, total.rows - window.offset), page.rows),
    cols: Math.min(Math.max(0, total.cols - window.colOffset), page.cols),
  }
  // Programs that do calculate ask for it once more, too. Those in Java write 0.0, and ask for nothing.
  const uncalculated = isCalculated ? [] : workbook.isUncalculated ? ['0', '0.0'] : ['0.0']
  const textOf = (cell: Cell | undefined) => (cell ? cellText(cell, workbook, strings, uncalculated) : '')
  return {
    sheetNames: workbook.sheets.map(({ name }) => name),
    sheet,
    rows: Array.from({ length: shown.rows }, (_, row) =>
      Array.from({ length: shown.cols }, (_, column) => textOf(cells[row]?.[column])),
    ),
    numbers: rows.linesFrom(window.offset, shown.rows).map((row) => row + 1),
    clipped: total.rows > shown.rows || total.cols > shown.cols,
    total,
    offset: window.offset,
    colOffset: window.colOffset,
    isIllustrated,
  }
}

const isShared = ({ type, value }: Cell) => type === 's' && /^\d+$/.test(value)

const sharedIn = (cells: readonly (readonly Cell[])[]) =>
  new Set(
    cells
      .flat()
      .filter((cell) => cell && isShared(cell))
      .map(({ value }) => Number(value)),
  )

/** Letters that XML can't hold stand there by their numbers, such as the line breaks of Windows. */
const plainText = (text: string) =>
  text
    .replace(/_x([\da-f]{4})_/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    .replace(/\r\n?/g, '\n')

function cellText(
  cell: Cell,
  { date1904, formats, styles }: WorkbookParts,
  strings: Map<number, string>,
  uncalculated: readonly string[],
) {
  const { formula, style, type, value } = cell
  if (type === 's') return isShared(cell) ? plainText(strings.get(Number(value)) ?? '') : ''
  if (formula && type !== 'str' && (!value || uncalculated.includes(value))) return `=${formula}`
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
  // So many digits are those of a card or an order. No number in here holds them.
  const isTooLong = /^-?\d{16,}$/.test(value)
  if ((type && type !== 'n') || !value || isTooLong || !Number.isFinite(Number(value)))
    return plainText(value)
  const id = styles[style] ?? 0
  return formatNumber(Number(value), formats.get(id) ?? builtInFormat(id) ?? 'General', date1904)
}
