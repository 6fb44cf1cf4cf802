import type { Movable } from './Mover.ts'
import { edgeDamping, type PageStep, swipePageDirection, swipeSettleMs } from './swipe.ts'
import { atRest } from './zoom.ts'

export interface Pages {
  next: boolean
  previous: boolean
  /** Asks for what came before the first page; absent when that is all. */
  older?: () => void
  /** Shows the neighbour in the middle. */
  turn: (step: -1 | 1) => void
}

/** Three pages side by side, the shown one in the middle. */
export class PageStrip {
  pages: Pages = { next: false, previous: false, turn: () => {} }
  width = 0
  #offset = 0
  #page = 0
  #turning: PageStep = 0
  #held = false

  constructor(private readonly element: Movable) {}

  get canTurn() {
    return this.pages.next || this.pages.previous || this.pages.older !== undefined
  }

  /** A finger takes hold, of pages on their way too; tells whether they were. */
  grab() {
    this.#held = true
    if (!this.element.gliding) return false
    this.#offset = this.element.hold().x
    this.#arrive()
    return true
  }

  letGo() {
    this.#held = false
  }

  follow(dx: number) {
    const { next, previous } = this.pages
    const to = this.#offset + dx
    this.#place(to === 0 ? 0 : edgeDamping(to, to < 0 ? next : previous), false)
  }

  /** The finger leaves after a way of (dx, dy), at a speed in px per ms. */
  release(dx: number, dy: number, vx: number) {
    const { next, previous, older } = this.pages
    const step = swipePageDirection(dx, dy, vx, next, previous)
    if (step) return this.turnTo(step, vx)
    this.settle(vx)
    if (older && !previous && swipePageDirection(dx, dy, vx, false, true)) older()
  }

  turnTo(step: -1 | 1, v = 0) {
    const { next, previous } = this.pages
    if (step === 1 ? !next : !previous) return
    if (this.element.gliding) this.grab()
    this.#turning = step
    this.#glide(-step * this.width, v)
  }

  settle(v = 0) {
    this.#turning = 0
    this.#glide(0, v)
  }

  /** The page numbered `page` now stands in the middle: the strip moves on with it, without a jump. */
  show(page: number) {
    const step = page - this.#page
    this.#page = page
    if (step === 0) return
    const from = this.element.hold().x
    this.#turning = 0
    this.#place(Math.abs(step) === 1 && from !== 0 ? from + step * this.width : 0)
    if (!this.#held && this.#offset !== 0) this.settle()
  }

  #glide(to: number, v: number) {
    const from = this.element.hold().x
    this.#offset = to
    if (from === to) return this.#arrive()
    this.element.glide(
      { ...atRest, x: to },
      { ms: swipeSettleMs(to - from, v), arrived: () => this.#arrive() },
    )
  }

  #arrive() {
    const step = this.#turning
    this.#turning = 0
    if (!step) return
    const page = this.#page
    this.pages.turn(step)
    if (this.#page === page && !this.#held) this.settle()
  }

  #place(x: number, rests = true) {
    if (rests) this.#offset = x
    this.element.place(x ? { ...atRest, x } : atRest)
  }
}
