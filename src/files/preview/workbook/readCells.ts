import type { RangedSource } from '../archive/RangedSource.ts'
import { PreviewError } from '../PreviewError.ts'
import { cellColumnIndex } from './cellColumnIndex.ts'
import { isTrue, readXmlParts } from './readWorkbookParts.ts'
import { ShownLines } from './ShownLines.ts'

export interface Cell {
  value: string
  /** Without its "=". */
  formula: string
  /** "s" for a text that stands elsewhere, "b" for yes or no, empty or "n" for a number. */
  type: string
  style: number
}

/** The part of a sheet that is wanted, from 0. What is hidden has no place in it. */
interface CellWindow {
  offset: number
  colOffset: number
  rows: number
  cols: number
}

interface SheetCells {
  /** By row and column within the window. */
  cells: Cell[][]
  /** How many there are in the whole sheet. */
  total: { rows: number; cols: number }
  rows: ShownLines
  /** Pictures, charts and boxes lie over the cells. */
  isIllustrated: boolean
  /** Some formula of the sheet has worked out a number other than 0 from its cells. */
  isCalculated: boolean
}

const longestCell = 32_768

/** The formula of a picture that stands in its cell; its value is the same once more. */
const pictureFormula = /^(?:_xlfn\.)?DISPIMG\(/i

/** Templates have today's date, and the numbers of their rows, before anything is calculated. */
const readsCells = /^(?!ROW\b|COLUMN\b).*(?:[a-z]\$?\d|[:[])/i

/** Adds to a text that ends up in a cell; a longer one is no text for people. */
export function extended(text: string, more: string) {
  if (text.length + more.length > longestCell) throw new PreviewError('表格单元格过大，请下载后打开')
  return text + more
}

/** What is only folded away in a group is shown: its reader can unfold it. */
const isHidden = ({ hidden = '', outlineLevel = '0' }: Readonly<Record<string, string>>) =>
  isTrue(hidden) && !Number(outlineLevel)

/** Reads a sheet to its end, for only that tells how large it is, and keeps the cells of the window. */
export async function readCells(
  source: RangedSource,
  part: string,
  { offset, colOffset, rows, cols }: CellWindow,
  cap: number,
): Promise<SheetCells> {
  const cells: Cell[][] = []
  const total = { rows: 0, cols: 0 }
  let isIllustrated = false
  let isCalculated = false
  const shown = { rows: new ShownLines(), columns: new ShownLines() }
  let row = 0
  let column = -1
  let line: number | undefined
  let place: number | undefined
  let cell: Cell | undefined
  let holdsValue = false
  let holdsFormula = false
  let isComputed = false
  let isNumber = false
  let isPhonetic = false

  const isIn = (start: number, size: number, at = -1) => at >= start && at < start + size
  const parts = await readXmlParts(
    source,
    {
      [part]: {
        open(name, attributes) {
          if (name === 'col' && isHidden(attributes)) {
            const first = Number(attributes.min) || 1
            shown.columns.hide(first - 1, Math.max(1, (Number(attributes.max) || first) - first + 1))
          } else if (name === 'row') {
            row = Number(attributes.r) || row + 1
            column = -1
            if (isHidden(attributes)) shown.rows.hide(row - 1)
            line = shown.rows.placeOf(row - 1)
          } else if (name === 'c') {
            column = attributes.r ? cellColumnIndex(attributes.r) : column + 1
            isComputed = false
            isNumber = !attributes.t || attributes.t === 'n'
            place = line === undefined ? undefined : shown.columns.placeOf(column)
            cell =
              isIn(offset, rows, line) && isIn(colOffset, cols, place)
                ? { value: '', formula: '', type: attributes.t ?? '', style: Number(attributes.s) || 0 }
                : undefined
          } else if (name === 'rPh') isPhonetic = true
          else if (name === 'drawing') isIllustrated = true
          else if (name === 'f') holdsFormula = true
          else if (name === 'v' || name === 't') holdsValue = !isPhonetic
        },
        text(text) {
          // Some programs write cells without words up to the last row and column that there can be.
          if ((holdsValue || holdsFormula) && line !== undefined && place !== undefined) {
            total.rows = Math.max(total.rows, line + 1)
            total.cols = Math.max(total.cols, place + 1)
          }
          if (holdsFormula && readsCells.test(text)) isComputed = true
          if (holdsValue && isComputed && isNumber && /[1-9]/.test(text)) isCalculated = true
          if (cell && holdsValue) cell.value = extended(cell.value, text)
          if (cell && holdsFormula) cell.formula = extended(cell.formula, text)
        },
        close(name) {
          if (name === 'v' || name === 't') holdsValue = false
          else if (name === 'rPh') isPhonetic = false
          else if (name === 'f') holdsFormula = false
          else if (name === 'c') {
            if (cell) {
              const at = line! - offset
              cells[at] ??= []
              if (pictureFormula.test(cell.formula)) isIllustrated = true
              else cells[at][place! - colOffset] = cell
            }
            // The choices of a column have formulas as well, and stand behind all cells.
            cell = place = undefined
          }
        },
      },
    },
    cap,
  )
  if (!parts.has(part)) throw new PreviewError('工作表内容不存在')
  return { cells, total, rows: shown.rows, isIllustrated, isCalculated }
}
