import { fileSignatureMatches } from '#shared/files/filePreview.ts'
import { blobSource } from '../archive/RangedSource.ts'
import { readZipDirectory } from '../archive/zipDirectory.ts'
import { PreviewError } from '../PreviewError.ts'
import { readXlsxPage } from '../workbook/readXlsxPage.ts'
import { clipPreviewGrid, mostPreviewRows } from './clipPreviewGrid.ts'
import type { TablePreview } from './messages.ts'
import { readOtherSheet } from './readOtherSheet.ts'

const mostColumns = clipPreviewGrid({ rows: 1, cols: Number.POSITIVE_INFINITY }).cols

/** The first rows of one sheet, of a workbook of any kind. */
export async function parseSheetPreview(file: Blob, sheet: number): Promise<TablePreview> {
  const head = new Uint8Array(await file.slice(0, 16).arrayBuffer())
  if (!fileSignatureMatches('sheet', head))
    throw new PreviewError('这个文件不像表格(可能已损坏,或者只是扩展名写成了表格)')
  const read = (await isXlsx(file)) ? readXlsxSheet : readOtherSheet
  const { rows, ...found } = await read(file, sheet, { rows: mostPreviewRows, cols: mostColumns })
  const shown = clipPreviewGrid(found.total)
  const first = rows.slice(0, shown.rows)
  return {
    kind: 'sheet',
    ...found,
    rows: first.map((row) => row.slice(0, shown.cols)),
    // Where many rows are hidden, fewer than that may have been read.
    clipped: shown.clipped || first.length < found.total.rows,
  }
}

const workbook = new Set(['xl/workbook.xml'])

/** What the page reader can read; it is quicker than the other one, and a file can't swell while it reads. */
const isXlsx = (file: Blob) =>
  readZipDirectory(blobSource(file), workbook).then(
    ({ entries }) => entries.length > 0,
    () => false,
  )

async function readXlsxSheet(file: Blob, sheet: number, page: { rows: number; cols: number }) {
  const { offset: _, colOffset: __, ...found } = await readXlsxPage(blobSource(file), { sheet, page })
  return found
}
