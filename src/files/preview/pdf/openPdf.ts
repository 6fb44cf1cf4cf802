import type { PDFPageProxy } from 'pdfjs-dist'
import { inTime, systemClock } from '#platform/clock.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'

export type { PDFPageProxy }

export interface OpenPdf {
  pageCount: number
  page: (number: number) => Promise<PDFPageProxy>
  /** Pages are drawn one at a time: any number of them may be in sight, and each takes memory meanwhile. */
  inTurn: ReturnType<typeof oneAfterAnother>
  /** Ends whatever is being read, and opens the file anew. */
  restart: () => void
}

/** In pixels, as all here: a drawing of almost a metre, scanned finely. A larger picture would take gigabytes. */
const largestScan = 80_000_000
/** Larger pictures are made smaller as soon as they are read: no page is drawn with as much. */
const sharpEnough = 16_000_000
const goodbyeMs = 1000

/** Texts without fonts of their own, and rare kinds of pictures, need files that come with the library. */
const libraryFiles = (folder: string) =>
  new URL(`${import.meta.env.BASE_URL}pdf/${folder}/`, document.baseURI).href

/** Starts to read a PDF in a worker of its own. */
async function read(file: Blob) {
  // The build for older browsers: phones keep theirs for long.
  const [{ getDocument, GlobalWorkerOptions, PDFWorker }, { default: workerSrc }] = await Promise.all([
    import('pdfjs-dist/legacy/build/pdf.mjs'),
    import('./pdfWorker.ts?worker&url'),
  ])
  GlobalWorkerOptions.workerSrc = workerSrc
  const data = new Uint8Array(await file.arrayBuffer())
  const worker = new PDFWorker()
  const task = getDocument({
    data,
    worker,
    cMapUrl: libraryFiles('cmaps'),
    cMapPacked: true,
    standardFontDataUrl: libraryFiles('standard_fonts'),
    wasmUrl: libraryFiles('wasm'),
    iccUrl: libraryFiles('iccs'),
    maxImageSize: largestScan,
    canvasMaxAreaInBytes: 4 * sharpEnough,
    verbosity: 0,
  })
  // Whoever asks for a page hears of it.
  task.promise.catch(() => {})
  const end = async () => {
    // A busy worker hears nothing, and would go on filling the memory.
    await inTime(systemClock, goodbyeMs, task.destroy(), undefined).catch(() => {})
    worker.destroy()
  }
  return { task, end }
}

/** Opens a PDF; its worker ends with `close`. */
export function openPdf(file: Blob) {
  let reading = read(file)
  let isClosed = false
  const end = () => void reading.then(({ end }) => end()).catch(() => {})
  const current = async () => (await reading).task.promise
  const open = async (): Promise<OpenPdf> => ({
    pageCount: (await current()).numPages,
    page: async (number) => (await current()).getPage(number),
    inTurn: oneAfterAnother(),
    restart: () => {
      if (isClosed) return
      end()
      reading = read(file)
    },
  })
  const close = () => {
    isClosed = true
    end()
  }
  return { opened: open(), close }
}
