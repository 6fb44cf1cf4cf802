import type { Clock } from '#platform/clock.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import { type GridMetrics, type GridPlace, gridMetrics, rowRange } from './gridMath.ts'
import { ScrollSpeedSampler } from './ScrollSpeedSampler.ts'
import type { Thumbnails } from './Thumbnails.ts'
import { type RowSpan, WakingRows } from './WakingRows.ts'

/** So many screens of rows exist above and below what is seen. */
const overscan = 1
/** While the grid flies past, rows come and go several at a time. */
const flyingStep = 4
const idleMs = 120

/** Follows the scrolling of the grid: which rows have to exist, and whether thumbnails may be fetched meanwhile. */
export class GridScroll extends Store<RowSpan> {
  readonly waking = new WakingRows()
  metrics: GridMetrics = gridMetrics(0)
  #place: GridPlace = { top: 0, height: 0, above: 0 }
  #rows = 0
  #flying = false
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
    if (fast) this.#flying = true
    else if (settling) this.#flying = false
    this.#stopIdling()
    this.#stopIdling = this.clock.after(idleMs, () => {
      this.#speed.reset()
      this.#flying = false
      this.#look()
      this.#rests.tell()
    })
    this.#look()
  }

  end = () => {
    this.#stopIdling()
    this.waking.end()
  }

  #look() {
    const { rowH } = this.metrics
    const seen = rowRange(this.#place, 0, rowH, this.#rows)
    const near = rowRange(this.#place, overscan, rowH, this.#rows)
    const step = this.#flying ? flyingStep : 1
    const first = Math.floor(near.first / step) * step
    const last = Math.min(this.#rows, Math.ceil(near.last / step) * step)
    this.change({ first, last })
    this.thumbs.look(seen, this.#flying)
    this.waking.look({ first, last }, seen, this.#flying)
  }
}
