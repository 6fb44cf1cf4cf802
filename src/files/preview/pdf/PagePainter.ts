import type { RenderTask } from 'pdfjs-dist'
import { type Clock, inTime } from '#platform/clock.ts'
import { PreviewError, timeOutText } from '../PreviewError.ts'
import { timeInSight } from '../timeInSight.ts'
import type { OpenPdf, PDFPageProxy } from './openPdf.ts'
import { pdfCanvasSize } from './pdfCanvasSize.ts'

interface Look {
  width: number
  zoom: number
}

const patienceMs = 30_000
/** Plans and maps have some hundred thousand. Each takes memory until the page is done, and a tiny file can ask for any number. */
const mostSteps = 1_000_000

/** Gives back at once what a picture takes, without waiting until nobody refers to it. */
const release = (canvas: HTMLCanvasElement) => {
  canvas.width = canvas.height = 0
}

/** Draws one page into its box. The last drawing stays until the next one is ready. */
export class PagePainter {
  #task: RenderTask | undefined
  #turn = 0

  constructor(
    private readonly pdf: OpenPdf,
    private readonly number: number,
    private readonly box: HTMLElement,
    private readonly clock: Clock = timeInSight,
    private readonly limit = mostSteps,
  ) {}

  /** Answers the page's height by its width; nothing when something newer has taken its place. */
  async paint(look: Look): Promise<number | undefined> {
    this.#stop()
    const turn = this.#turn
    try {
      return await this.pdf.inTurn(() => this.#inTime(look, turn))
    } catch (error) {
      if (turn !== this.#turn) return undefined
      this.#stop()
      throw error
    }
  }

  async #inTime(look: Look, turn: number) {
    if (turn !== this.#turn) return undefined
    const painting = this.#paint(look, turn)
    const ratio = await inTime<number | 'late' | undefined>(this.clock, patienceMs, painting, 'late')
    if (ratio !== 'late') return ratio
    this.pdf.restart()
    throw new PreviewError(timeOutText)
  }

  async #paint(look: Look, turn: number) {
    const page = await this.pdf.page(this.number)
    return turn === this.#turn ? this.#draw(page, look, turn) : undefined
  }

  async #draw(page: PDFPageProxy, { width, zoom }: Look, turn: number) {
    const whole = page.getViewport({ scale: 1 })
    const ratio = whole.height / whole.width
    const { scale, ...size } = pdfCanvasSize(width, width * ratio, zoom, window.devicePixelRatio)
    const canvas = Object.assign(document.createElement('canvas'), size)
    try {
      const viewport = page.getViewport({ scale: (width / whole.width) * scale })
      const operationsFilter = (step: number) => {
        if (step >= this.limit) throw new PreviewError(timeOutText)
        return true
      }
      this.#task = page.render({ canvas, viewport, operationsFilter })
      await this.#task.promise
      if (turn === this.#turn) this.#show(canvas)
    } finally {
      if (!canvas.isConnected) release(canvas)
      page.cleanup()
    }
    return ratio
  }

  clear() {
    this.#stop()
    this.#show()
  }

  #stop() {
    this.#turn++
    this.#task?.cancel()
    this.#task = undefined
  }

  #show(...canvases: HTMLCanvasElement[]) {
    for (const old of this.box.querySelectorAll('canvas')) release(old)
    this.box.replaceChildren(...canvases)
  }
}
