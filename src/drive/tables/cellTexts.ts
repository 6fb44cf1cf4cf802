import { computedNumberText, writtenDigits } from '#shared/text/numbers.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import type { CellValue, CloudTableColumn, CloudTableRow } from './cloudTable.ts'

/** What a cell holds, or what the relay has worked out for it. */
export const cellValueOf = (row: CloudTableRow, { id, type }: CloudTableColumn): CellValue | undefined =>
  (type === 'formula' ? row.computed : row.cells).get(id)

export function tableCellText(row: CloudTableRow, column: CloudTableColumn) {
  const value = cellValueOf(row, column)
  if (value === undefined || value === false) return ''
  if (value === true) return '✓'
  if (typeof value === 'number' && column.type === 'formula') return computedNumberText(value)
  return typeof value === 'object' ? value.name : String(value)
}

/** The choice that a cell holds, unless it was deleted. */
export const optionOf = (row: CloudTableRow, { config, id, type }: CloudTableColumn) =>
  type === 'select' ? config.options.find((option) => option.id === row.cells.get(id)) : undefined

/** What people read in a cell. */
export function readCellText(row: CloudTableRow, column: CloudTableColumn) {
  const text = optionOf(row, column)?.label ?? tableCellText(row, column)
  return text && column.type === 'person' ? `@${text}` : text
}

/** Its digits alone: no sign, no point, and no zero that changes nothing. */
const figures = (text: string) => text.replace(/e.*|[-.]/g, '').replace(/^0+|0+$/g, '')

/**
 * What somebody means who writes a number. Nothing empties the cell; what is no number, such as "260 箱" or "1.2.3", or
 * has more digits than a number holds leaves it as it was.
 */
export function writtenNumber(text: string): number | null | undefined {
  const digits = writtenDigits(text)
  if (digits === undefined) return text.trim() === '' ? null : undefined
  const value = Number(digits)
  const isExact = Math.abs(value) <= Number.MAX_SAFE_INTEGER && figures(String(value)) === figures(digits)
  return isExact ? value : undefined
}

/** Why a column of numbers doesn't take it. */
export const whyNoNumber = (text: string) =>
  writtenDigits(text) === undefined
    ? '「{text}」不是数字，没有写进去'
    : '「{text}」太长，数字列会改掉它的末几位，没有写进去。请写进文本列'

/** The choices that are written as a list; the relay gives them ids and colours. */
export const writtenOptions = (text: string) =>
  text
    .split(/[,，、]/)
    .map((part) => part.trim())
    .filter(Boolean)
    .map((label) => ({ label }))

/**
 * What the relay gets for a text that was typed into a cell; nothing when the cell stays as it is. Spreadsheets end each
 * cell that they copy with a line break, and no filter would find it so.
 */
export const writtenValue = ({ type }: CloudTableColumn, text: string) =>
  type === 'number' ? writtenNumber(text) : withoutEnding(text, '\n')
