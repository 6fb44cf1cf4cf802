import type { RangedSource } from '../archive/RangedSource.ts'
import { PreviewError } from '../PreviewError.ts'
import { cellColumnIndex } from './cellColumnIndex.ts'
import { readXmlParts } from './readWorkbookParts.ts'

export interface Cell {
  value: string
  /** Without its "=". */
  formula: string
  /** "s" for a text that stands elsewhere, "b" for yes or no, empty or "n" for a number. */
  type: string
  style: number
}

/** The part of a sheet that is wanted, from 0. */
interface CellWindow {
  offset: number
  colOffset: number
  rows: number
  cols: number
}

interface SheetCells {
  /** By row and column within the window. */
  cells: Cell[][]
  /** How far the whole sheet reaches. */
  total: { rows: number; cols: number }
}

const longestCell = 32_768

/** Adds to a text that ends up in a cell; a longer one is no text for people. */
export function extended(text: string, more: string) {
  if (text.length + more.length > longestCell) throw new PreviewError('表格单元格过大，请下载后打开')
  return text + more
}

/** Reads a sheet to its end, for only that tells how large it is, and keeps the cells of the window. */
export async function readCells(
  source: RangedSource,
  part: string,
  { offset, colOffset, rows, cols }: CellWindow,
  cap: number,
): Promise<SheetCells> {
  const cells: Cell[][] = []
  const total = { rows: 0, cols: 0 }
  let row = 0
  let column = -1
  let cell: Cell | undefined
  let holdsValue = false
  let holdsFormula = false
  let isPhonetic = false

  const inWindow = () =>
    row > offset && row <= offset + rows && column >= colOffset && column < colOffset + cols
  const parts = await readXmlParts(
    source,
    {
      [part]: {
        open(name, attributes) {
          if (name === 'row') {
            row = Number(attributes.r) || row + 1
            column = -1
            total.rows = Math.max(total.rows, row)
          } else if (name === 'c') {
            column = attributes.r ? cellColumnIndex(attributes.r) : column + 1
            total.cols = Math.max(total.cols, column + 1)
            cell = inWindow()
              ? { value: '', formula: '', type: attributes.t ?? '', style: Number(attributes.s) || 0 }
              : undefined
          } else if (name === 'rPh') isPhonetic = true
          else if (name === 'f') holdsFormula = true
          else if (name === 'v' || name === 't') holdsValue = !isPhonetic
        },
        text(text) {
          if (cell && holdsValue) cell.value = extended(cell.value, text)
          if (cell && holdsFormula) cell.formula = extended(cell.formula, text)
        },
        close(name) {
          if (name === 'v' || name === 't') holdsValue = false
          else if (name === 'rPh') isPhonetic = false
          else if (name === 'f') holdsFormula = false
          else if (name === 'c' && cell) {
            const line = row - offset - 1
            cells[line] ??= []
            cells[line][column - colOffset] = cell
            cell = undefined
          }
        },
      },
    },
    cap,
  )
  if (!parts.has(part)) throw new PreviewError('工作表内容不存在')
  return { cells, total }
}
