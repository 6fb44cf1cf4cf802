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

const leavingPerFrame = 4

/**
 * The halves of rows that exist in the grid: row 3 has the halves 6 and 7. A thumb can move it faster than rows can be
 * made, so one half comes with each frame, those on screen first; where the grid flies past, only those whose pictures
 * are there already.
 */
export class HalfRows {
  /** Whether a half can be shown at once as it is. */
  hasPictures: (half: number) => boolean = () => false
  #halves: readonly number[] = []
  #near: RowSpan = { first: 0, last: 0 }
  #seen = this.#near
  #flying = false
  #stop: (() => void) | undefined
  readonly #listeners = new Listeners()

  readonly subscribe = this.#listeners.add
  /** In their order. */
  readonly snapshot = () => this.#halves

  constructor(private readonly frame: NextFrame = nextFrame) {}

  /** Those on screen exist at once. */
  lay(near: RowSpan, seen: RowSpan) {
    const missing = halvesOf(seen).filter((half) => !this.#halves.includes(half))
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
      const gone = this.#flying
        ? []
        : this.#halves.filter((half) => half < 2 * this.#near.first || half >= 2 * this.#near.last)
      if (!gone.length) return
      this.#change([], gone.slice(0, leavingPerFrame))
    }
    this.#stop = this.frame(this.#step)
  }

  #next() {
    const isMissing = (half: number) => !this.#halves.includes(half)
    const seen = halvesOf(this.#seen).filter(isMissing)
    if (this.#flying) return seen.find(this.hasPictures)
    return seen[0] ?? halvesOf(this.#near).find(isMissing)
  }

  #change(added: readonly number[], gone: readonly number[]) {
    this.#halves = [...this.#halves.filter((half) => !gone.includes(half)), ...added].sort((a, b) => a - b)
    this.#listeners.tell()
  }
}

const halvesOf = ({ first, last }: RowSpan) =>
  Array.from({ length: 2 * (last - first) }, (_, at) => 2 * first + at)
