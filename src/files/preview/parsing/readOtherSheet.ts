import {
  type CellObject,
  type ColInfo,
  type ParsingOptions,
  type RowInfo,
  read,
  set_cptable,
  utils,
} from '@e965/xlsx'
import { zipSync } from 'fflate'
import { unpackArchive } from '../archive/unpackArchive.ts'
import { PreviewError } from '../PreviewError.ts'
import { codePages } from '../workbook/codePages.ts'
import { formatNumber } from '../workbook/numberFormat.ts'
import { readOpenSheet } from '../workbook/readOpenSheet.ts'
import { type SheetPage, sheetPartsCap } from '../workbook/readXlsxPage.ts'

set_cptable(codePages)

/** Reads a sheet of the binary, the old and the open formats. */
export async function readOtherSheet(
  file: Blob,
  wanted: number,
  page: { rows: number; cols: number },
): Promise<Omit<SheetPage, 'offset' | 'colOffset' | 'clipped' | 'isIllustrated'>> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const parts = bytes[0] === 0x50 ? unpackArchive(bytes, sheetPartsCap) : undefined
  const openFormat = Object.keys(parts ?? {}).find((name) => /^(?:\/|root entry\/)*content\.xml$/i.test(name))
  if (parts && openFormat !== undefined) return readOpenSheet(parts[openFormat]!, wanted, page)
  // Packed anew without compression: the reader trusts what an archive says of itself.
  const book = parts ? zipSync(partsOfWorkbook(parts), { level: 0 }) : bytes
  const sheetNames = shownSheets(book)
  const sheet = Math.min(Math.max(0, wanted), Math.max(0, sheetNames.length - 1))
  const name = sheetNames[sheet]
  if (name === undefined) throw new PreviewError('空工作簿')
  const { Sheets: sheets, Workbook: settings } = open(book, {
    sheets: name,
    sheetRows: page.rows,
    // Only with them come the columns.
    cellStyles: true,
  })
  const found = sheets[name]
  if (!found) throw new PreviewError('读不出这张表')

  // Counted from the first cell: a table that begins further down keeps its row numbers.
  const rangeOf = (range: unknown) => utils.decode_range(typeof range === 'string' ? range : 'A1').e
  const end = rangeOf(found['!fullref'] ?? found['!ref'])
  const size = found['!ref'] ? { rows: end.r + 1, cols: end.c + 1 } : { rows: 0, cols: 0 }
  const shownRows = shownLines(Math.min(size.rows, page.rows), found['!rows'])
  const shownColumns = shownLines(Math.min(size.cols, mostColumns), found['!cols'])
  const cells: readonly (readonly (CellObject | undefined)[] | undefined)[] = found['!data'] ?? []
  const date1904 = settings?.WBProps?.date1904
  return {
    sheetNames,
    sheet,
    rows: shownRows.map((row) =>
      shownColumns.slice(0, page.cols).map((column) => cellText(cells[row]?.[column], date1904)),
    ),
    numbers: shownRows.map((row) => row + 1),
    total: { rows: Math.max(0, size.rows - page.rows) + shownRows.length, cols: shownColumns.length },
  }
}

/**
 * The library also reads the open format, and archives in archives, without any care for their size. It finds them under
 * more than one name.
 */
const partsOfWorkbook = (parts: Readonly<Record<string, Uint8Array>>) =>
  Object.fromEntries(
    Object.entries(parts).filter(
      ([name]) => /\.(?:xml|rels|bin)$/i.test(name) && !/content\.xml$/i.test(name),
    ),
  )

function shownSheets(book: Uint8Array) {
  const { SheetNames: names, Workbook: settings } = open(book, { sheets: [], sheetRows: 1 })
  const hidden = new Set(settings?.Sheets?.filter(({ Hidden }) => Hidden).map(({ name }) => name))
  return names.filter((name) => !hidden.has(name))
}

/** What is only folded away in a group is shown: its reader can unfold it. */
const shownLines = (count: number, looks: readonly (RowInfo | ColInfo | undefined)[] = []) =>
  Array.from({ length: count }, (_, line) => line).filter((line) => !looks[line]?.hidden || looks[line].level)

/** No program has more in a sheet. */
const mostColumns = 16_384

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
