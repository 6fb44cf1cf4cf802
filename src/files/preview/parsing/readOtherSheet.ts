import { type ParsingOptions, read, utils } from '@e965/xlsx'
import { zipSync } from 'fflate'
import { unpackArchive } from '../archive/unpackArchive.ts'
import { PreviewError } from '../PreviewError.ts'
import { readOpenSheet } from '../workbook/readOpenSheet.ts'
import { localDate, type SheetPage, sheetPartsCap } from '../workbook/readXlsxPage.ts'

/** Reads a sheet of the binary, the old and the open formats. */
export async function readOtherSheet(
  file: Blob,
  wanted: number,
  page: { rows: number; cols: number },
): Promise<Omit<SheetPage, 'offset' | 'colOffset' | 'clipped'>> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const parts = bytes[0] === 0x50 ? unpackArchive(bytes, sheetPartsCap) : undefined
  const openFormat = Object.entries(parts ?? {}).find(([name]) => name.toLowerCase() === 'content.xml')
  if (openFormat) return readOpenSheet(openFormat[1], wanted, page)
  // Packed anew without compression: the reader trusts what an archive says of itself.
  const book = parts ? zipSync(parts, { level: 0 }) : bytes
  const { SheetNames: sheetNames } = open(book, { bookSheets: true })
  const sheet = Math.min(Math.max(0, wanted), Math.max(0, sheetNames.length - 1))
  const name = sheetNames[sheet]
  if (name === undefined) throw new PreviewError('空工作簿')
  const found = open(book, { sheets: name, sheetRows: page.rows }).Sheets[name]
  if (!found) throw new PreviewError('读不出这张表')

  // Counted from the first cell: a table that begins further down keeps its row numbers.
  const rangeOf = (range: unknown) => utils.decode_range(typeof range === 'string' ? range : 'A1').e
  const end = rangeOf(found['!fullref'] ?? found['!ref'])
  const total = found['!ref'] ? { rows: end.r + 1, cols: end.c + 1 } : { rows: 0, cols: 0 }
  const shown = { rows: Math.min(total.rows, page.rows), cols: Math.min(total.cols, page.cols) }
  const range = { s: { r: 0, c: 0 }, e: { r: shown.rows - 1, c: shown.cols - 1 } }
  const rows = shown.rows
    ? utils.sheet_to_json<unknown[]>(found, { header: 1, raw: false, defval: '', blankrows: true, range })
    : []
  // A blank row comes without cells.
  const filled = (row: readonly unknown[]) =>
    Array.from({ length: shown.cols }, (_, column) => String(row[column] ?? ''))
  return { sheetNames, sheet, rows: rows.map(filled), total }
}

const open = (bytes: Uint8Array, options: ParsingOptions) =>
  read(bytes, {
    type: 'array',
    dense: true,
    cellFormula: false,
    cellHTML: false,
    cellStyles: false,
    dateNF: localDate,
    ...options,
  })
