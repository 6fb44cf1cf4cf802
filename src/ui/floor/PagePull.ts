import { gestureAxisLock } from '../gestures/swipe.ts'
import type { FloorGesture, Sample } from './FloorGesture.ts'
import { isPullPastMiniAppEntry } from './floorArithmetic.ts'

/** So far down the page begins to follow. */
const activationPx = 16
/** From here on the finger's way down is taken from the browser, which would scroll. */
const claimPx = 6
/** So far up it wants to scroll. */
const upwardPx = 6
const steepness = 1.25

/** One finger on a list, which pulls down the whole page. */
export class PagePull implements FloorGesture {
  /** Where the finger was when the list came to its top. */
  #top: number
  #isWaiting: boolean
  #hasPage = false
  pulled = 0
  isArmed = false
  readonly opensWhenLost = false

  constructor(
    private readonly start: Sample,
    private readonly isAtTop: () => boolean,
  ) {
    this.#top = start.y
    this.#isWaiting = !isAtTop()
  }

  move({ x, y }: Sample) {
    const dx = Math.abs(x - this.start.x)
    const isAtTop = this.isAtTop()
    if (this.#isWaiting) {
      this.#top = y
      this.#isWaiting = !isAtTop
      return isOther(dx, y - this.start.y) ? 'other' : 'unsure'
    }
    this.pulled = y - this.#top
    if (!isAtTop) return 'other'
    if (!this.#hasPage) {
      if (isOther(dx, this.pulled)) return 'other'
      if (this.pulled < claimPx || this.pulled < steepness * dx) return 'unsure'
      if (this.pulled < activationPx) return 'claims'
      this.#hasPage = true
    }
    this.isArmed = isPullPastMiniAppEntry(this.pulled, this.isArmed)
    return 'moves'
  }

  get distance() {
    return Math.max(0, this.pulled - activationPx)
  }

  opensWhenLifted = () => this.isArmed
}

const isOther = (dx: number, dy: number) => dy < -upwardPx || gestureAxisLock(dx, dy) === 'horizontal'
