import { keyValue } from '#platform/keyValue.ts'

/** How long one opening took, in ms since it was asked for. */
interface Trace {
  entry: string
  /** From one frame to the next, while the grid flew past. */
  frames: number[]
  firstFrameMs?: number
  /** Until the library was listed. */
  sessionMs?: number
  /** Until the first screen of thumbnails was there. */
  thumbsMs?: number
  thumbsCount?: number
}

const mostTraces = 20
const mostFrames = 600
let traces: readonly Trace[] = []

const isWatched = () => keyValue.get('tovra.debug.pickerPerf') === '1'
const now = () => performance.now()

/** Measures the picker for whoever looks for what makes it slow. */
export class PickerTrace {
  readonly #trace: Trace
  #frame: number | undefined

  constructor(
    entry: string,
    private readonly openedAt: number,
  ) {
    this.#trace = { entry, frames: [] }
    traces = [...traces, this.#trace].slice(-mostTraces)
    if (isWatched()) Object.assign(window, { __tovraPickerPerf: traces })
  }

  /** Counts only the first time. */
  reached(what: 'firstFrameMs' | 'sessionMs') {
    this.#trace[what] ??= now() - this.openedAt
  }

  showed(thumbsCount: number) {
    if (this.#trace.thumbsMs !== undefined) return
    const thumbsMs = now() - this.openedAt
    Object.assign(this.#trace, { thumbsMs, thumbsCount })
    const { entry, firstFrameMs, sessionMs } = this.#trace
    if (isWatched())
      console.info('[picker-perf]', JSON.stringify({ entry, firstFrameMs, sessionMs, thumbsMs }))
  }

  startFrames() {
    if (this.#frame !== undefined || !isWatched()) return
    let last = now()
    const next = () => {
      const at = now()
      if (this.#trace.frames.length < mostFrames) this.#trace.frames.push(Math.round((at - last) * 10) / 10)
      last = at
      this.#frame = requestAnimationFrame(next)
    }
    this.#frame = requestAnimationFrame(next)
  }

  stopFrames() {
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame)
    this.#frame = undefined
  }
}
