import type { Clock } from '#platform/clock.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import type { PickerTrace } from '../screen/PickerTrace.ts'
import { GridRows, type RowSpan } from './GridRows.ts'
import { type GridMetrics, type GridPlace, gridMetrics, rowRange } from './gridMath.ts'
import { ScrollSpeedSampler } from './ScrollSpeedSampler.ts'
import type { Thumbnails } from './Thumbnails.ts'

/** So many screens of rows exist above and below what is seen. */
const overscan = 1
/** A thumb that takes hold for the next push ends no flight. */
const landingMs = 80
const idleMs = 120

/** Follows the scrolling of the grid: which rows are near, and whether thumbnails may be fetched meanwhile. */
export class GridScroll extends Store<RowSpan> {
  readonly rows = new GridRows()
  metrics: GridMetrics = gridMetrics(0)
  #place: GridPlace = { top: 0, height: 0, above: 0 }
  #count = 0
  #flying = false
  #slowSince: number | undefined
  readonly #speed = new ScrollSpeedSampler()
  readonly #rests = new Listeners()
  #stopIdling = () => {}

  /** Hears when the grid stands still after it was scrolled. */
  readonly onRest = this.#rests.add

  constructor(
    private readonly thumbs: Thumbnails,
    private readonly trace: Pick<PickerTrace, 'startFrames' | 'stopFrames'>,
    private readonly clock: Clock,
  ) {
    super({ first: 0, last: 0 })
  }

  /** Something about the grid's measures has changed. */
  lay(metrics: GridMetrics, rows: number, place: GridPlace) {
    this.metrics = metrics
    this.#count = rows
    this.#place = place
    this.#look(true)
  }

  scrolled(top: number, now: number) {
    this.#place = { ...this.#place, top }
    const { fast, settling } = this.#speed.sample(top, now, this.#place.height)
    if (fast) {
      this.#flying = true
      this.trace.startFrames()
    }
    this.#slowSince = settling ? (this.#slowSince ?? now) : undefined
    if (this.#slowSince !== undefined && now - this.#slowSince >= landingMs) this.#flying = false
    this.#stopIdling()
    this.#stopIdling = this.clock.after(idleMs, () => {
      this.#speed.reset()
      this.#flying = false
      this.trace.stopFrames()
      this.#look()
      this.#rests.tell()
    })
    this.#look()
  }

  end = () => {
    this.#stopIdling()
    this.trace.stopFrames()
    this.rows.end()
  }

  #look(isLaid = false) {
    const { rowH } = this.metrics
    const seen = rowRange(this.#place, 0, rowH, this.#count)
    const near = rowRange(this.#place, overscan, rowH, this.#count)
    this.change(near)
    this.thumbs.look(seen, this.#flying)
    if (isLaid) this.rows.lay(near, seen)
    else this.rows.look(near, seen, this.#flying)
  }
}
