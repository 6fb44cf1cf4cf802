import { type Clock, systemClock } from '#platform/clock.ts'
import { ignoreGhostClick } from './ignoreGhostClick.ts'

export const longPressMs = 550
/** How far a finger that is held still may stray. */
export const longPressSlop = 10

interface Point {
  clientX: number
  clientY: number
}

/** Tells a long press from a tap and from a drag. */
export class LongPress {
  #start: Point = { clientX: 0, clientY: 0 }
  /** When the press is a long one, in the time of events. */
  #due = 0
  #stop: (() => void) | undefined
  #fire = () => {}
  #hasFired = false

  constructor(
    private readonly ms = longPressMs,
    private readonly slop = longPressSlop,
    private readonly clock: Clock = systemClock,
  ) {}

  begin({ clientX, clientY }: Point, onLong: () => void) {
    this.cancel()
    this.#hasFired = false
    this.#start = { clientX, clientY }
    this.#due = performance.now() + this.ms
    this.#fire = () => {
      this.cancel()
      this.#hasFired = true
      ignoreGhostClick()
      onLong()
    }
    this.#stop = this.clock.after(this.ms, this.#fire)
  }

  move = (point: Point) => {
    if (distance(this.#start, point) > this.slop) this.cancel()
  }

  /** The finger has gone. A busy page hears of that before its timer runs, however long the finger was held. */
  end = ({ timeStamp }: { timeStamp: number }) => {
    if (this.#stop && timeStamp >= this.#due) this.#fire()
    this.cancel()
  }

  /** The press belongs to something else. */
  cancel = () => {
    this.#stop?.()
    this.#stop = undefined
  }

  get hasFired() {
    return this.#hasFired
  }
}

export const distance = (from: Point, to: Point) =>
  Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY)
