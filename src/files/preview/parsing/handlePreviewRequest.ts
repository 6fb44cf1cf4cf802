/*
 * Turns a request into an answer that is a plain object, whether the reading succeeds or fails.
 * `parsed` picks the reader, `fitTable` shortens what is too long in a table, and `textOf` turns
 * an error into words.
 */
import { errorMessage } from '#relay/errors.ts'
import { sheetPreviewLimits } from '#shared/files/filePreview.ts'
import { blobSource } from '../archive/RangedSource.ts'
import { damagedFileText, lockedFileText, PreviewError } from '../PreviewError.ts'
import { wordPieces } from '../word/wordPieces.ts'
import { fitTable } from './fitTable.ts'
import type { ParsedPreview, PreviewParseRequest, PreviewParseResult } from './messages.ts'
import { parseTextPreview } from './parseTextPreview.ts'

/** Answers one request. Whatever fails is answered with a text for the user. */
export async function handlePreviewRequest(request: PreviewParseRequest): Promise<PreviewParseResult> {
  const { id } = request
  try {
    // Awaited within the `try`, or a reader that rejects would reject the whole request instead of
    // being answered.
    const found = await parsed(request)
    // Only tables have `rows`; texts and Word documents pass as they are.
    return { id, ok: true, ...('rows' in found ? fitTable(found) : found) }
  } catch (error) {
    return { id, ok: false, error: textOf(error) }
  }
}

/** What the libraries say is meant for developers. */
function textOf(error: unknown) {
  // Only a `PreviewError` keeps its own message. Any other error becomes one of two texts,
  // depending on whether it speaks of a password.
  if (error instanceof PreviewError) return error.message
  return /password/i.test(errorMessage(error)) ? lockedFileText : damagedFileText
}

/** The readers of tables come when a table comes. */
async function parsed({ kind, file, sheet, page, truncate }: PreviewParseRequest): Promise<ParsedPreview> {
  // Goes before the kind: a request with a page is answered as a sheet, whatever `kind` says.
  if (page) {
    const { readXlsxPage } = await import('../workbook/readXlsxPage.ts')
    const found = await readXlsxPage(blobSource(file), { sheet, ...page, page: sheetPreviewLimits })
    return { kind: 'sheet', ...found }
  }
  switch (kind) {
    case 'text':
    case 'markdown':
      return parseTextPreview(file, { kind, truncate })
    case 'csv':
      return (await import('./parseCsvPreview.ts')).parseCsvPreview(file)
    case 'sheet':
      return (await import('./parseSheetPreview.ts')).parseSheetPreview(file, sheet)
    case 'word':
      return { kind, ...wordPieces(new Uint8Array(await file.arrayBuffer())) }
    default:
      throw new PreviewError(`这里不解析 ${kind}`)
  }
}
