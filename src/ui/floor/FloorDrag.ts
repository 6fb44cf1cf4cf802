import type { FloorGesture, Sample } from './FloorGesture.ts'
import { isFloorDismissal, isPullPastMiniAppEntry, pullVelocity, sheetGesture } from './floorArithmetic.ts'

/** The floor as a finger finds it. */
export interface HeldFloor {
  distance: number
  height: number
  open: boolean
  /** Where it was going when the finger caught it. */
  goingTo: 'open' | 'closed' | undefined
}

/** One finger on the floor itself: it pushes an open one up to close it, or catches one on its way. */
export class FloorDrag implements FloorGesture {
  readonly #samples: Sample[]
  #isActive = false
  #dy = 0
  isArmed = false

  constructor(
    private readonly held: HeldFloor,
    private readonly start: Sample,
  ) {
    this.#samples = [start]
  }

  move(at: Sample) {
    const dx = Math.abs(at.x - this.start.x)
    const { goingTo, height } = this.held
    this.#dy = at.y - this.start.y
    if (!this.#isActive) {
      if (Math.max(dx, Math.abs(this.#dy)) < sheetGesture.slop) return 'unsure'
      if (dx >= Math.abs(this.#dy) || (!goingTo && this.#dy >= 0)) return 'other'
      this.#isActive = true
    }
    this.#samples.push(at)
    while (this.#samples.length > 2 && at.at - this.#samples[0]!.at > sheetGesture.velocityWindowMs)
      this.#samples.shift()
    const slack = this.isArmed ? sheetGesture.hysteresisPx : 0
    this.isArmed = this.#isPull
      ? this.#dy > 0 && isPullPastMiniAppEntry(this.distance, this.isArmed)
      : height - this.distance >= height * sheetGesture.dismissRatio - slack
    return 'moves'
  }

  get distance() {
    return Math.min(this.held.height, Math.max(0, this.held.distance + this.#dy))
  }

  get pulled() {
    return this.held.open ? undefined : this.distance
  }

  get opensWhenLost() {
    return this.held.open
  }

  opensWhenLifted() {
    const { goingTo, height, open } = this.held
    if (!this.#isActive) return goingTo ? goingTo === 'open' : open
    if (this.#isPull) return this.isArmed
    return !this.isArmed && !isFloorDismissal(this.distance - height, height, pullVelocity(this.#samples))
  }

  /** A floor that was caught can be pulled open like a page. */
  get #isPull() {
    return this.held.goingTo !== undefined && (!this.held.open || this.#dy > 0)
  }
}
