import { detectPastedTable, type TableGrid } from './detectPastedTable.ts'

export interface PastedTable {
  grid: TableGrid
  /** The table as plain text. */
  text: string
}

/** The table in a paste. Other files come first, but spreadsheets add a picture of what was copied. */
export function pastedTable(clipboard: DataTransfer): PastedTable | undefined {
  const hasOthers = [...clipboard.files].some(({ type }) => !type.startsWith('image/'))
  const grid = hasOthers ? undefined : detectPastedTable(clipboard.getData('text/html'))
  return grid && { grid, text: clipboard.getData('text/plain') }
}
