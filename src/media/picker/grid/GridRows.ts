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

const leavingPerFrame = 2

const isIn = ({ first, last }: RowSpan, row: number) => row >= first && row < last
const rowsOf = ({ first, last }: RowSpan) => Array.from({ length: last - first }, (_, at) => first + at)

/**
 * The rows of the grid that exist. A thumb can move it faster than rows can be made, so one comes with each frame,
 * those on screen first; where the grid flies past, only those whose pictures are there already.
 */
export class GridRows {
  /** Whether a row can be shown at once as it is. */
  hasPictures: (row: number) => boolean = () => false
  #rows: readonly number[] = []
  #near: RowSpan = { first: 0, last: 0 }
  #seen = this.#near
  #flying = false
  #stop: (() => void) | undefined
  readonly #listeners = new Listeners()

  readonly subscribe = this.#listeners.add
  /** In their order. */
  readonly snapshot = () => this.#rows

  constructor(private readonly frame: NextFrame = nextFrame) {}

  /** Those on screen exist at once. */
  lay(near: RowSpan, seen: RowSpan) {
    const missing = rowsOf(seen).filter((row) => !this.#rows.includes(row))
    if (missing.length) this.#change(missing, [])
    this.look(near, seen, false)
  }

  /** These rows are on screen, or fly past there; those of `near` may be soon. */
  look(near: RowSpan, seen: RowSpan, flying: boolean) {
    this.#near = near
    this.#seen = seen
    this.#flying = flying
    this.#stop ??= this.frame(this.#step)
  }

  end() {
    this.#stop?.()
    this.#stop = undefined
  }

  #step = () => {
    this.#stop = undefined
    const added = this.#next()
    if (added !== undefined) this.#change([added], [])
    else {
      const gone = this.#flying ? [] : this.#rows.filter((row) => !isIn(this.#near, row))
      if (!gone.length) return
      this.#change([], gone.slice(0, leavingPerFrame))
    }
    this.#stop = this.frame(this.#step)
  }

  #next() {
    const isMissing = (row: number) => !this.#rows.includes(row)
    const seen = rowsOf(this.#seen).filter(isMissing)
    if (this.#flying) return seen.find(this.hasPictures)
    return seen[0] ?? rowsOf(this.#near).find(isMissing)
  }

  #change(added: readonly number[], gone: readonly number[]) {
    this.#rows = [...this.#rows.filter((row) => !gone.includes(row)), ...added].sort((a, b) => a - b)
    this.#listeners.tell()
  }
}
