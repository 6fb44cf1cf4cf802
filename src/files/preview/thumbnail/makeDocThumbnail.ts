/*
 * Takes the paragraphs of a Word file, or the top left corner of a workbook's first sheet, as
 * plain texts for a small picture. The ending of the name chooses the reader, and limits on the
 * file, on what is unpacked and on the texts of a sheet keep the work small.
 */
import { fileSignatureMatches } from '#shared/files/filePreview.ts'
import { firstCodePoints } from '#shared/text/codePoints.ts'
import { bytesSource } from '../archive/RangedSource.ts'
import type { DocThumbnail } from './messages.ts'
import { wordParagraphs } from './wordParagraphs.ts'

const thumbnailMaxBytes = 4 * 1024 * 1024
const thumbnailInflateCap = 8 * 1024 * 1024
const thumbnailSheetWindow = { rows: 8, cols: 6 }

const longestSheetName = 64
const longestCell = 96

/** What the beginning of a document looks like; nothing when it can't be told. A broken file throws. */
export async function makeDocThumbnail(
  bytes: Uint8Array<ArrayBuffer>,
  name: string,
): Promise<DocThumbnail | undefined> {
  if (bytes.length === 0 || bytes.length > thumbnailMaxBytes) return undefined
  if (/\.docx$/i.test(name)) {
    const paragraphs = await wordParagraphs(bytes, thumbnailInflateCap)
    return paragraphs.length > 0 ? { kind: 'word', paragraphs } : undefined
  }
  const sheet = await firstSheet(bytes, name)
  // A sheet whose cells in this corner of 8 rows and 6 columns are all blank counts as nothing to
  // show.
  if (!sheet?.rows.some((row) => row.some((cell) => cell.trim()))) return undefined
  return {
    kind: 'sheet',
    name: firstCodePoints(sheet.sheetNames[0] ?? '', longestSheetName),
    rows: sheet.rows.map((row) => row.map((cell) => firstCodePoints(cell, longestCell))),
  }
}

/** The readers of tables come when a table comes. */
async function firstSheet(bytes: Uint8Array<ArrayBuffer>, name: string) {
  if (/\.xls[xm]$/i.test(name)) {
    const { readXlsxPage } = await import('../workbook/readXlsxPage.ts')
    return readXlsxPage(bytesSource(bytes), { page: thumbnailSheetWindow, cap: thumbnailInflateCap })
  }
  // 0x50 is the P that ZIP files begin with; an .xls that is really an archive gets no thumbnail,
  // nor does one without the signature of a sheet.
  const isArchive = bytes[0] === 0x50
  if (!/\.xls$/i.test(name) || isArchive || !fileSignatureMatches('sheet', bytes)) return undefined
  const { readOtherSheet } = await import('../parsing/readOtherSheet.ts')
  return readOtherSheet(new Blob([bytes]), 0, thumbnailSheetWindow)
}
