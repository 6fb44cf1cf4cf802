import { Listeners } from '#shared/Listeners.ts'

export interface RowSpan {
  first: number
  /** Isn't one of them any more. */
  last: number
}

/** Runs something at the next frame; the answer takes it back. */
export type NextFrame = (run: () => void) => () => void

const nextFrame: NextFrame = (run) => {
  const frame = requestAnimationFrame(run)
  return () => cancelAnimationFrame(frame)
}

const isIn = ({ first, last }: RowSpan, row: number) => row >= first && row < last

/**
 * A thumb moves the grid faster than whole cells can be made. So a new row has only its pictures at first; what can be
 * tapped comes row by row, a frame for each, on screen before elsewhere, and not while the grid flies past.
 */
export class WakingRows {
  readonly #awake = new Set<number>()
  readonly #listeners = new Listeners()
  #span: RowSpan = { first: 0, last: 0 }
  #seen = this.#span
  #version = 0
  #stop: (() => void) | undefined

  readonly subscribe = this.#listeners.add
  readonly snapshot = () => this.#version

  constructor(private readonly frame: NextFrame = nextFrame) {}

  has = (row: number) => this.#awake.has(row)

  /** These rows exist, and those of `seen` are on screen. */
  look(span: RowSpan, seen: RowSpan, flying: boolean) {
    this.#span = span
    this.#seen = seen
    for (const row of this.#awake) if (!isIn(span, row)) this.#awake.delete(row)
    if (flying) return this.end()
    // What is there from the beginning is there at once.
    if (!this.#awake.size) {
      for (let row = seen.first; row < seen.last; row++) this.#awake.add(row)
      this.#tell()
    }
    this.#stop ??= this.frame(this.#wakeNext)
  }

  end() {
    this.#stop?.()
    this.#stop = undefined
  }

  #wakeNext = () => {
    this.#stop = undefined
    const next = this.#firstAsleep(this.#seen) ?? this.#firstAsleep(this.#span)
    if (next === undefined) return
    this.#awake.add(next)
    this.#tell()
    this.#stop = this.frame(this.#wakeNext)
  }

  #firstAsleep({ first, last }: RowSpan) {
    for (let row = first; row < last; row++) if (!this.#awake.has(row)) return row
    return undefined
  }

  #tell() {
    this.#version++
    this.#listeners.tell()
  }
}
