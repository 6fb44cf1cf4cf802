import type { PreviewKind } from '#shared/files/filePreview.ts'
import type { WordPieces } from '../word/wordPieces.ts'
import type { SheetPage } from '../workbook/readXlsxPage.ts'

/** What a worker is asked to do for one preview; it reads of the file what it needs. */
export interface PreviewParseRequest {
  id: number
  kind: PreviewKind
  file: Blob
  /** The file is larger than what is shown whole. */
  truncate: boolean
  /** Which sheet of a workbook is wanted. */
  sheet: number
  /** Reads only the page that begins there, of a workbook that is too large for all else. */
  page?: { offset: number; colOffset: number }
}

export interface TextPreview {
  kind: 'text' | 'markdown'
  text: string
  encoding: string
  /** Some bytes stand for no character. */
  lossy: boolean
  truncated: boolean
}

type Optional = 'numbers' | 'offset' | 'colOffset' | 'isIllustrated'

export type TablePreview = { kind: 'csv' | 'sheet' } & Omit<SheetPage, Optional> &
  Partial<Pick<SheetPage, Optional>>

type ParsedWord = { kind: 'word' } & WordPieces

export type ParsedPreview = TextPreview | TablePreview | ParsedWord

export type PreviewParseResult = { id: number } & (
  | ({ ok: true } & ParsedPreview)
  | { ok: false; error: string }
)
