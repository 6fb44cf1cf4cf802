import { Store } from '#shared/Store.ts'
import { pullDistanceFor, pullRefreshThreshold } from './pullDistance.ts'

const slopPx = 6
const refreshingPx = 52

interface PullView {
  /** How far the list is drawn down. */
  distance: number
  /** A finger holds it, so it moves without delay. */
  isHeld: boolean
  refreshing: boolean
}

/** A list that is pulled down beyond its start and let go to be read anew. */
export class PullToRefresh extends Store<PullView> {
  #startY: number | undefined

  constructor() {
    super({ distance: 0, isHeld: false, refreshing: false })
  }

  start(y: number, isAtTop: boolean) {
    if (!this.snapshot().refreshing && isAtTop) this.#startY = y
  }

  move(y: number, isAtTop: boolean) {
    if (this.#startY === undefined || this.snapshot().refreshing || !isAtTop) return
    const moved = y - this.#startY
    if (moved > slopPx) this.change({ distance: pullDistanceFor(moved), isHeld: true })
    else if (this.snapshot().isHeld) this.change({ distance: 0 })
  }

  /** The finger is lifted; a pull that was long enough reads the list anew. */
  async end(refresh: () => Promise<unknown>) {
    if (this.#startY === undefined) return
    this.#startY = undefined
    const { distance, refreshing } = this.snapshot()
    this.change({ isHeld: false })
    if (refreshing) return
    if (distance < pullRefreshThreshold) return this.change({ distance: 0 })
    this.change({ distance: refreshingPx, refreshing: true })
    await Promise.resolve()
      .then(refresh)
      .catch(() => {})
    this.change({ distance: 0, refreshing: false })
  }
}
