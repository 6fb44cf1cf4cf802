import type { CellValue, CloudTableColumn, CloudTableRow } from './cloudTable.ts'

/** What a cell holds, or what the relay has worked out for it. */
export const cellValueOf = (row: CloudTableRow, { id, type }: CloudTableColumn): CellValue | undefined =>
  (type === 'formula' ? row.computed : row.cells).get(id)

export function tableCellText(row: CloudTableRow, column: CloudTableColumn) {
  const value = cellValueOf(row, column)
  if (value === undefined || value === false) return ''
  if (value === true) return '✓'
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

const number = /^[+-]?(\d+(?:\.\d*)?|\.\d+)(e[+-]?\d+)?$/i

/**
 * What somebody means who writes a number, be it "1,200", "¥12" or "１２". Nothing empties the cell; whatever else is no
 * number, such as "260 箱" or "1.2.3", leaves it as it was.
 */
export function writtenNumber(text: string): number | null | undefined {
  const plain = text
    .normalize('NFKC')
    .replace(/[\s\p{Sc}]|,(?=\d{3})/gu, '')
    .replace(/^[−–]/, '-')
  if (number.test(plain) && Number.isFinite(Number(plain))) return Number(plain)
  return text.trim() === '' ? null : undefined
}

/** The choices that are written as a list; the relay gives them ids and colours. */
export const writtenOptions = (text: string) =>
  text
    .split(/[,，、]/)
    .map((part) => part.trim())
    .filter(Boolean)
    .map((label) => ({ label }))

/** What the relay gets for a text that was typed into a cell; nothing when the cell stays as it is. */
export const writtenValue = ({ type }: CloudTableColumn, text: string) =>
  type === 'number' ? writtenNumber(text) : text
