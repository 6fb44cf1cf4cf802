import type { Clock } from '#platform/clock.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import { type GridMetrics, type GridPlace, gridMetrics, rowRange } from './gridMath.ts'
import { ScrollSpeedSampler } from './ScrollSpeedSampler.ts'
import type { Thumbnails } from './Thumbnails.ts'

interface Rows {
  /** The rows that exist: one screen above and below what is seen. `last` isn't one of them any more. */
  first: number
  last: number
}

const overscan = 1
const idleMs = 120

/** Follows the scrolling of the grid: which rows have to exist, and whether thumbnails may be fetched meanwhile. */
export class GridScroll extends Store<Rows> {
  metrics: GridMetrics = gridMetrics(0)
  #place: GridPlace = { top: 0, height: 0, above: 0 }
  #rows = 0
  readonly #speed = new ScrollSpeedSampler()
  readonly #rests = new Listeners()
  #stopIdling = () => {}

  /** Hears when the grid stands still after it was scrolled. */
  readonly onRest = this.#rests.add

  constructor(
    private readonly thumbs: Thumbnails,
    private readonly clock: Clock,
  ) {
    super({ first: 0, last: 0 })
  }

  /** Something about the grid's measures has changed. */
  lay(metrics: GridMetrics, rows: number, place: GridPlace) {
    this.metrics = metrics
    this.#rows = rows
    this.#place = place
    this.#look()
  }

  scrolled(top: number, now: number) {
    this.#place = { ...this.#place, top }
    const { fast, settling } = this.#speed.sample(top, now, this.#place.height)
    if (fast) this.thumbs.fly()
    else if (settling) this.thumbs.land()
    this.#stopIdling()
    this.#stopIdling = this.clock.after(idleMs, () => {
      this.#speed.reset()
      this.thumbs.land()
      this.#rests.tell()
    })
    this.#look()
  }

  end = () => this.#stopIdling()

  #look() {
    const { rowH } = this.metrics
    const seen = rowRange(this.#place, 0, rowH, this.#rows)
    this.change(rowRange(this.#place, overscan, rowH, this.#rows))
    this.thumbs.look(seen.first, seen.last)
  }
}
