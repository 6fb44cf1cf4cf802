import { type CellObject, type ParsingOptions, read, utils } from '@e965/xlsx'
import { zipSync } from 'fflate'
import { unpackArchive } from '../archive/unpackArchive.ts'
import { PreviewError } from '../PreviewError.ts'
import { formatNumber } from '../workbook/numberFormat.ts'
import { readOpenSheet } from '../workbook/readOpenSheet.ts'
import { type SheetPage, sheetPartsCap } from '../workbook/readXlsxPage.ts'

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
  const { Sheets: sheets, Workbook: settings } = open(book, { sheets: name, sheetRows: page.rows })
  const found = sheets[name]
  if (!found) throw new PreviewError('读不出这张表')

  // Counted from the first cell: a table that begins further down keeps its row numbers.
  const rangeOf = (range: unknown) => utils.decode_range(typeof range === 'string' ? range : 'A1').e
  const end = rangeOf(found['!fullref'] ?? found['!ref'])
  const total = found['!ref'] ? { rows: end.r + 1, cols: end.c + 1 } : { rows: 0, cols: 0 }
  const shown = { rows: Math.min(total.rows, page.rows), cols: Math.min(total.cols, page.cols) }
  const cells: readonly (readonly (CellObject | undefined)[] | undefined)[] = found['!data'] ?? []
  const date1904 = settings?.WBProps?.date1904
  const rows = Array.from({ length: shown.rows }, (_, row) =>
    Array.from({ length: shown.cols }, (_, column) => cellText(cells[row]?.[column], date1904)),
  )
  return { sheetNames, sheet, rows, total }
}

const americanDay = /^\d+\/\d+\/\d\d$/

function cellText({ t, v, w = '', z }: Partial<CellObject> = {}, date1904: boolean | undefined) {
  if (t !== 'n' || typeof v !== 'number') return w || String(v ?? '')
  // The library has no format for the days of Chinese programs, and writes them in the American way.
  const usual = americanDay.test(w) ? 'm/d/yy' : 'General'
  return formatNumber(v, String(z ?? usual), date1904)
}

const open = (bytes: Uint8Array, options: ParsingOptions) =>
  read(bytes, {
    type: 'array',
    dense: true,
    cellFormula: false,
    cellHTML: false,
    cellNF: true,
    cellStyles: false,
    ...options,
  })
