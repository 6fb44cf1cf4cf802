import { tailFollowZonePx } from './scrollMetrics.ts'

const scrollEpsilonPx = 4
const wheelHoldMs = 600

/** A scrolling thread at one moment. */
interface ThreadMeasure {
  top: number
  height: number
  width: number
  content: number
}

export interface Thread {
  measure: () => ThreadMeasure
  scrollTo: (top: number) => void
  now: () => number
  /** Whether the thread sticks to its tail. */
  shouldFollow: () => boolean
  /** Scrolls to the tail and lets the thread stick to it. */
  followTail: () => void
  /** False forbids every adjustment for the moment. */
  canAdjust?: () => boolean
  /** Told before each scroll that the user didn't make. */
  onProgrammaticScroll?: () => void
}

const distance = ({ content, height, top }: ThreadMeasure) => Math.max(0, content - height - top)
const isUsable = ({ height, width }: ThreadMeasure) => height > 0 && width > 0
const sameBox = (a: ThreadMeasure, b: ThreadMeasure) => a.height === b.height && a.width === b.width

/**
 * Holds a thread in place while the composer and the keyboard change its height: at its tail when it sticks
 * to it, else with the same message at its lower edge. Whatever the user scrolls takes precedence.
 */
export class TailKeeper {
  #last: ThreadMeasure
  #wasStuck: boolean
  /** Whether the lower edge is held. */
  #anchored = true
  #userScrolls = false
  #leftTail = false
  #pointerDown = false
  #touching = false
  #wheelUntil = 0

  constructor(private readonly thread: Thread) {
    this.#last = thread.measure()
    this.#wasStuck = thread.shouldFollow()
  }

  /** The thread or the window has a new size. */
  resized() {
    const { thread } = this
    const now = thread.measure()
    this.#settle()
    if (this.#interacting || this.#userScrolls) return this.#remember(now)
    const mayAdjust = this.#mayAdjust()
    if (!mayAdjust) this.#anchored = false
    const comparable = isUsable(this.#last) && isUsable(now) && now.width === this.#last.width
    if (!mayAdjust || !comparable) return this.#remember(now)

    const stuck = thread.shouldFollow()
    if (this.#wasStuck && !stuck) this.#anchored = false
    if (stuck) {
      if (distance(now) >= scrollEpsilonPx) this.#followTail()
    } else if (this.#anchored && now.height !== this.#last.height) {
      const held = this.#last.top + this.#last.height - now.height
      const top = Math.min(Math.max(0, held), Math.max(0, now.content - now.height))
      if (Math.abs(top - now.top) > 0.5) {
        thread.onProgrammaticScroll?.()
        thread.scrollTo(top)
      }
    }
    this.#remember()
  }

  /** A field of the composer was focused or touched: the keyboard comes, or has come already. */
  composerEntered() {
    const { thread } = this
    const now = thread.measure()
    if (!isUsable(now) || !this.#mayAdjust()) return this.#remember(now)
    this.#anchored = true
    this.#userScrolls = this.#leftTail = this.#pointerDown = this.#touching = false
    this.#wheelUntil = 0

    const last = this.#last
    const onlyHeightChanged =
      now.height !== last.height &&
      now.width === last.width &&
      now.content === last.content &&
      now.top === last.top
    if (distance(onlyHeightChanged ? last : now) < tailFollowZonePx) {
      this.#followTail()
      return this.#remember()
    }
    this.#wasStuck = thread.shouldFollow()
    if (now.height === last.height || now.width !== last.width) this.#last = now
  }

  userMoves(by: 'pointer' | 'touch' | 'wheel') {
    this.#anchored = false
    if (!this.#userScrolls) this.#leftTail = !this.thread.shouldFollow()
    this.#userScrolls = true
    if (by === 'pointer') this.#pointerDown = true
    if (by === 'touch') this.#touching = true
    if (by === 'wheel') this.#wheelUntil = this.thread.now() + wheelHoldMs
    this.#remember()
  }

  released(by: 'pointer' | 'touch') {
    if (by === 'pointer') this.#pointerDown = false
    else this.#touching = false
    queueMicrotask(() => this.#settle())
  }

  scrolled() {
    const now = this.thread.measure()
    const boxStays = sameBox(now, this.#last)
    const grewAtTail = now.content > this.#last.content && distance(now) < scrollEpsilonPx
    this.#settle(!this.#interacting && boxStays && grewAtTail)
    if (boxStays || !this.#anchored || !this.#mayAdjust()) this.#remember(now)
  }

  get #interacting() {
    return this.#pointerDown || this.#touching || this.thread.now() < this.#wheelUntil
  }

  #mayAdjust = () => this.thread.canAdjust?.() ?? true

  /** The user's scrolling ends when it has come back to the tail. */
  #settle(force = false) {
    if (!this.#userScrolls) return
    if (!this.thread.shouldFollow()) this.#leftTail = true
    else if (!this.#interacting && (this.#leftTail || force)) this.#userScrolls = false
  }

  #followTail() {
    this.thread.onProgrammaticScroll?.()
    this.thread.followTail()
  }

  #remember(measure = this.thread.measure()) {
    this.#last = measure
    this.#wasStuck = this.thread.shouldFollow()
  }
}
