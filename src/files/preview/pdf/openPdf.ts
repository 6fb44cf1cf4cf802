import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import { mostPixels } from '#shared/media/pixelCount.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'

export type { PDFPageProxy }

export interface OpenPdf {
  pageCount: number
  page: (number: number) => Promise<PDFPageProxy>
  /** Pages are drawn one at a time: any number of them may be in sight, and each takes memory meanwhile. */
  inTurn: ReturnType<typeof oneAfterAnother>
}

/** Texts without fonts of their own, and rare kinds of pictures, need files that come with the library. */
const libraryFiles = (folder: string) =>
  new URL(`${import.meta.env.BASE_URL}pdf/${folder}/`, document.baseURI).href

/** Opens a PDF in a worker of its own, which ends with `close`. */
export function openPdf(file: Blob) {
  let isClosed = false
  let close = () => {
    isClosed = true
  }
  const open = async (): Promise<OpenPdf | undefined> => {
    // The build for older browsers: phones keep theirs for long.
    const [{ getDocument, GlobalWorkerOptions }, { default: workerSrc }] = await Promise.all([
      import('pdfjs-dist/legacy/build/pdf.mjs'),
      import('pdfjs-dist/legacy/build/pdf.worker.mjs?worker&url'),
    ])
    GlobalWorkerOptions.workerSrc = workerSrc
    const data = new Uint8Array(await file.arrayBuffer())
    if (isClosed) return undefined
    const task = getDocument({
      data,
      cMapUrl: libraryFiles('cmaps'),
      cMapPacked: true,
      standardFontDataUrl: libraryFiles('standard_fonts'),
      wasmUrl: libraryFiles('wasm'),
      iccUrl: libraryFiles('iccs'),
      maxImageSize: mostPixels,
      verbosity: 0,
    })
    close = () => void task.destroy()
    const pdf: PDFDocumentProxy = await task.promise
    return { pageCount: pdf.numPages, page: (number) => pdf.getPage(number), inTurn: oneAfterAnother() }
  }
  return { opened: open(), close: () => close() }
}
