import { errorMessage } from '#relay/errors.ts'
import { isAbortError } from '#shared/aborted.ts'
import {
  filePreviewDecision,
  filePreviewLimits,
  fileSignatureMatches,
  isXlsxName,
  type PreviewKind,
} from '#shared/files/filePreview.ts'
import { Store } from '#shared/Store.ts'
import { PreviewError, tooLargeText } from '../PreviewError.ts'
import type { ParsedPreview } from '../parsing/messages.ts'
import type { PreviewParser } from '../parsing/PreviewParser.ts'
import { whyUnreadable } from './whyUnreadable.ts'

/** Fetches the file; nothing when that failed. The signal tells that nobody waits for it any more. */
export type LoadFile = (signal: AbortSignal) => Promise<Blob | undefined>

export type ShownDocument = ParsedPreview | { kind: 'pdf'; file: Blob }

interface PreviewView {
  phase: 'loading' | 'ready' | 'error'
  /** What is wrong, not yet translated. */
  why?: string
  document?: ShownDocument
  /** The chosen sheet of a workbook. */
  sheet: number
  /** They stay when one of them can't be read. */
  sheetNames: readonly string[]
}

interface Surroundings {
  name: string
  /** 0 when nobody knows it yet. */
  size: number
  load: LoadFile
  parser: Pick<PreviewParser, 'runPreviewParse' | 'cancel'>
  /** Reads workbooks page by page that are too large to be read at once. */
  allowLargeSpreadsheet?: boolean
}

/** Some systems write a blank line before a PDF; readers of PDFs look so far. */
const signatureBytes = 1024

/** A file on its way to the screen. */
export class PreviewDocument extends Store<PreviewView> {
  #file: Blob | undefined
  /** Ends with whatever is being fetched or read. */
  #current = new AbortController()

  constructor(private readonly surroundings: Surroundings) {
    super({ phase: 'loading', sheet: 0, sheetNames: [] })
  }

  /** Fetches the file and shows it; again after a failure. */
  open = () =>
    this.#show(async (signal) => {
      this.#file = undefined
      this.change({ phase: 'loading', why: undefined, document: undefined, sheet: 0, sheetNames: [] })
      const { load, size } = this.surroundings
      this.#decide(size)
      const file = await load(signal)
      if (!file) throw new PreviewError('下载失败,检查一下网络')
      const { kind } = this.#decide(file.size)
      const head = new Uint8Array(await file.slice(0, signatureBytes).arrayBuffer())
      if (!fileSignatureMatches(kind, head))
        throw new PreviewError(await whyUnreadable(this.surroundings.name, file, head))
      if (signal.aborted) return undefined
      this.#file = file
      return kind === 'pdf' ? { kind, file } : this.#parse(file, 0)
    })

  /** The last sheet stays on screen until the next one is there. */
  selectPreviewSheet = (sheet: number) => {
    const file = this.#file
    if (!file) return
    this.change({ sheet })
    void this.#show(() => this.#parse(file, sheet))
  }

  /** Another part of a workbook that is read page by page. */
  showPreviewPage = (offset: number, colOffset: number) => {
    const file = this.#file
    if (file) void this.#show(() => this.#parse(file, this.snapshot().sheet, { offset, colOffset }))
  }

  retry = () => {
    const { sheet, sheetNames } = this.snapshot()
    if (this.#file && sheetNames.length) this.selectPreviewSheet(sheet)
    else void this.open()
  }

  /** What only the drawing shows: the file can't be drawn. */
  fail = (why: string) => {
    this.#current.abort()
    this.change({ phase: 'error', why })
  }

  close = () => {
    this.#current.abort()
    this.surroundings.parser.cancel()
  }

  async #show(find: (signal: AbortSignal) => Promise<ShownDocument | undefined>) {
    this.#current.abort()
    this.#current = new AbortController()
    const { signal } = this.#current
    try {
      const document = await find(signal)
      if (signal.aborted || !document) return
      const sheets = 'sheetNames' in document && { sheetNames: document.sheetNames, sheet: document.sheet }
      this.change({ phase: 'ready', why: undefined, document, ...sheets })
    } catch (error) {
      if (signal.aborted || isAbortError(error)) return
      this.change({ phase: 'error', why: errorMessage(error) || '预览失败' })
    }
  }

  #decide(size: number): { kind: PreviewKind; truncate: boolean } {
    const { name, allowLargeSpreadsheet } = this.surroundings
    const decision = filePreviewDecision(name, size, allowLargeSpreadsheet)
    if (decision.action === 'render') return decision
    throw new PreviewError(decision.why === 'too-big' ? tooLargeText : '这个格式暂时看不了')
  }

  #parse(file: Blob, sheet: number, page = this.#firstPage(file)) {
    const { kind, truncate } = this.#decide(file.size)
    return this.surroundings.parser.runPreviewParse({ kind, file, truncate, sheet, ...(page && { page }) })
  }

  #firstPage(file: Blob) {
    const { allowLargeSpreadsheet, name } = this.surroundings
    const isLarge = allowLargeSpreadsheet && isXlsxName(name) && file.size > filePreviewLimits.sheet.max
    return isLarge ? { offset: 0, colOffset: 0 } : undefined
  }
}
