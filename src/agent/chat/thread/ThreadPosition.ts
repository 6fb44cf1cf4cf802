import { followStateAfterScroll, scrollMetrics, shouldShowJumpToBottom } from '#ui/thread/scrollMetrics.ts'
import { Store } from '../Store.ts'

const gestureMs = 600
const snapPx = 4

/** The element that scrolls, as far as the reader's place in it goes. */
export interface Scroller {
  readonly scrollTop: number
  readonly scrollHeight: number
  readonly clientHeight: number
  scrollTo(options: { top: number; behavior?: 'auto' | 'smooth' }): void
}

export interface PositionView {
  /** The reader is so far from the end that a way back helps. */
  canJump: boolean
  /** The reader went up on purpose: new text doesn't move the thread. */
  away: boolean
}

/** Where the reader is in a thread. At its end the thread follows what comes in; anywhere else it stays. */
export class ThreadPosition extends Store<PositionView> {
  #atBottom = true
  #last = { top: 0, content: 0, box: 0 }
  #lastGesture = Number.NEGATIVE_INFINITY
  #touch: { height: number; wasFollowing: boolean; hasScrolled: boolean } | undefined
  #heldDistance: number | undefined

  constructor(
    private readonly scroller: Scroller,
    private readonly now: () => number,
  ) {
    super({ canJump: false, away: false })
  }

  get isFollowing() {
    return this.#atBottom || !this.snapshot().away
  }

  scrollToBottom(behavior: 'auto' | 'smooth' = 'auto') {
    this.#lastGesture = Number.NEGATIVE_INFINITY
    this.#heldDistance = undefined
    this.#atBottom = true
    this.scroller.scrollTo({ top: this.scroller.scrollHeight, behavior })
    this.change({ canJump: false, away: false })
  }

  scrolled() {
    if (!this.scroller.clientHeight) return
    const { scrollHeight: content, clientHeight: box } = this.scroller
    const { top, distance } = scrollMetrics(this.scroller)
    const last = this.#last
    this.#last = { top, content, box }
    // Where nothing changed its size, only a hand moves the thread: on its bar, or with the keys.
    const isOnlyMoved = content === last.content && box === last.box
    const byHand = isOnlyMoved || this.now() - this.#lastGesture <= gestureMs
    const { away: wasAway, canJump } = this.snapshot()
    const { atBottom, away } = followStateAfterScroll({
      lastTop: last.top,
      top,
      distance,
      away: wasAway,
      byHand,
    })
    this.#atBottom = atBottom
    this.change({ away, canJump: shouldShowJumpToBottom(canJump, distance, away) })
  }

  /** The thread has another height: its end stays in sight while the reader is there. */
  resized() {
    if (this.isFollowing && !this.#touch && this.scroller.clientHeight) this.scrollToBottom()
  }

  /** Messages are about to come in above; `settle` then puts the thread back to where it was. */
  holdPlace() {
    this.#heldDistance = this.scroller.scrollHeight - this.scroller.scrollTop
  }

  settle() {
    if (this.#heldDistance === undefined) return
    this.scroller.scrollTo({ top: this.scroller.scrollHeight - this.#heldDistance })
    this.#heldDistance = undefined
  }

  touchStarted() {
    this.#lastGesture = Number.NEGATIVE_INFINITY
    this.#touch = {
      height: this.scroller.scrollHeight,
      wasFollowing: this.isFollowing,
      hasScrolled: false,
    }
  }

  /** The finger moved the thread; `up` towards older messages. */
  dragged(up: boolean) {
    if (this.#touch) this.#touch.hasScrolled = true
    this.#moved(up)
  }

  touchEnded() {
    const touch = this.#touch
    this.#touch = undefined
    if (!touch) return
    if (touch.hasScrolled) this.#lastGesture = this.now()
    const hasGrown = Math.abs(this.scroller.scrollHeight - touch.height) >= snapPx
    const mayFollow = touch.wasFollowing && hasGrown && !this.snapshot().away
    if (mayFollow && scrollMetrics(this.scroller).distance >= snapPx) this.scrollToBottom()
  }

  wheeled(up: boolean) {
    this.#moved(up)
  }

  #moved(up: boolean) {
    this.#lastGesture = this.now()
    const { top, maxTop } = scrollMetrics(this.scroller)
    const isPulledBeyondEnd = this.scroller.scrollTop > maxTop + 0.5
    if (!up || top <= 0 || isPulledBeyondEnd) return
    this.#atBottom = false
    this.change({ away: true })
  }
}
