export interface Point {
  x: number
  y: number
}

/** How the picture lies in its window when two fingers come down. */
export interface PictureView {
  zoom: number
  scrollLeft: number
  scrollTop: number
  /** The window's. */
  width: number
  imageWidth: number
  /** Where the picture begins within what scrolls. */
  imageLeft: number
}

type Effect = { scroll: Point; at: Point } | { zoom: number; scrollLeft: number; scrollTop: number }

const mostZoom = 4
/** One finger is often heard before the other: so long its partner may take. */
const partnerMs = { undecided: 120, decided: 32 }

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
const middle = (a: Point, b: Point) => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/** Two fingers either enlarge the picture, point by point under them, or scroll the page. */
export class TwoFingers {
  #mode: 'pinch' | 'scroll' | undefined
  readonly #apart: number
  readonly #start: Point
  #last: Point
  readonly #moved = new Set<number>()
  /** When the first of them moved since they were last looked at together. */
  #since = 0

  /** The points are those of the window. */
  constructor(
    private readonly points: Map<number, Point>,
    private readonly view: PictureView,
  ) {
    const [a, b] = this.#pair()
    this.#apart = Math.max(1, distance(a, b))
    this.#start = middle(a, b)
    this.#last = this.#start
  }

  #pair() {
    return [...this.points.values()] as [Point, Point]
  }

  move(id: number, point: Point, now: number): Effect | undefined {
    this.points.set(id, point)
    if (this.#moved.size === 0) this.#since = now
    this.#moved.add(id)
    const patience = this.#mode ? partnerMs.decided : partnerMs.undecided
    if (this.#moved.size < 2 && now - this.#since < patience) return undefined
    this.#moved.clear()
    const [a, b] = this.#pair()
    const apart = distance(a, b)
    const at = middle(a, b)
    this.#mode ??= this.#decide(Math.abs(apart - this.#apart), distance(at, this.#start))
    if (this.#mode === 'pinch') return this.#pinch(apart, at)
    if (this.#mode !== 'scroll') return undefined
    const scroll = { x: this.#last.x - at.x, y: this.#last.y - at.y }
    this.#last = at
    return scroll.x || scroll.y ? { scroll, at } : undefined
  }

  #decide(spread: number, travel: number) {
    if (spread >= Math.max(12, this.#apart * 0.08) && spread >= travel * 0.75) return 'pinch'
    return travel >= 10 && travel >= spread * 1.5 ? 'scroll' : undefined
  }

  #pinch(apart: number, at: Point): Effect {
    const { view } = this
    const zoom = Math.min(mostZoom, Math.max(1, (view.zoom * apart) / this.#apart))
    const scale = zoom / view.zoom
    const margin = Math.max(0, (view.width - view.imageWidth * scale) / 2)
    return {
      zoom,
      scrollLeft: (view.scrollLeft + this.#start.x - view.imageLeft) * scale + margin - at.x,
      scrollTop: (view.scrollTop + this.#start.y) * scale - at.y,
    }
  }
}
