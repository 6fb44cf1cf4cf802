import { detectPastedTable, type TableGrid } from './detectPastedTable.ts'

export interface PastedTable {
  grid: TableGrid
  /** The same as plain text. */
  text: string
}

/** The table in a paste; files in it come first. */
export function pastedTable(clipboard: DataTransfer): PastedTable | undefined {
  const grid = clipboard.files.length ? undefined : detectPastedTable(clipboard.getData('text/html'))
  return grid && { grid, text: clipboard.getData('text/plain') }
}
