import type { Clock } from '#platform/clock.ts'
import { distance, middleOf, type Point } from '#shared/points.ts'

type Mode = 'pending' | 'pinch' | 'scroll'

interface Options {
  /** So far the middle between them may go before they scroll. */
  slopPx: number
  clock: Clock
  /** They have moved; `before` is what they did until now. */
  onMove: (pair: FingerPair, before: Mode) => void
}

/** One finger is often heard before the other: so long its partner may take. */
const partnerMs = { pending: 120, pinch: 32, scroll: 32 }

/** Two fingers that came down together. They either pinch or scroll, and stay with that. */
export class FingerPair {
  mode: Mode = 'pending'
  /** The middle between them when they landed. */
  readonly start: Point
  readonly #apart: number
  #scrolledTo: Point
  readonly #points: Map<number, Point>
  /** Those that moved since both were last looked at. */
  readonly #moved = new Set<number>()
  #stopWaiting: (() => void) | undefined

  constructor(
    points: Iterable<[number, Point]>,
    private readonly options: Options,
  ) {
    this.#points = new Map(points)
    this.start = this.#scrolledTo = this.centre
    this.#apart = this.#distance
  }

  get #pair() {
    return [...this.#points.values()] as [Point, Point]
  }

  get #distance() {
    return Math.max(1, distance(...this.#pair))
  }

  get centre() {
    return middleOf(...this.#pair)
  }

  /** How many times as far apart they are as when they landed. */
  get growth() {
    return this.#distance / this.#apart
  }

  get #spread() {
    return Math.abs(this.#distance - this.#apart)
  }

  get #travel() {
    return distance(this.centre, this.start)
  }

  /** They went too far to be a tap. */
  get hasMoved() {
    return Math.max(this.#spread, this.#travel) >= this.options.slopPx
  }

  move(id: number, point: Point) {
    this.#points.set(id, point)
    this.#moved.add(id)
    if (this.#moved.size === 2) this.look()
    else this.#stopWaiting ??= this.options.clock.after(partnerMs[this.mode], this.look)
  }

  /** Looks at what has moved without waiting for the other finger any longer. */
  look = () => {
    const hasNews = this.#moved.size > 0
    this.drop()
    if (!hasNews) return
    const before = this.mode
    if (before === 'pending') this.mode = this.#decide()
    this.options.onMove(this, before)
  }

  /** Forgets a move that still waits. */
  drop() {
    this.#stopWaiting?.()
    this.#stopWaiting = undefined
    this.#moved.clear()
  }

  /** How far they scrolled since this was last asked. */
  scrolled(): Point {
    const { x, y } = this.#scrolledTo
    const { centre } = this
    this.#scrolledTo = centre
    return { x: x - centre.x, y: y - centre.y }
  }

  #decide(): Mode {
    const spread = this.#spread
    const travel = this.#travel
    if (spread >= Math.max(12, this.#apart * 0.08) && spread >= travel * 0.75) return 'pinch'
    return travel >= this.options.slopPx && travel >= spread * 1.5 ? 'scroll' : 'pending'
  }
}
