import { Store } from '#shared/Store.ts'
import {
  followStateAfterScroll,
  scrollMetrics,
  shouldShowJumpToBottom,
  tailFollowZonePx,
} from './scrollMetrics.ts'

const snapPx = 4
/** So long nothing cuts short a smooth way to the end. */
const glideMs = 300
/** Where a row begins that the reader is led to, as a part of the height. */
const middle = 0.4
/** So long what the reader unfolds may take to reach its size. */
const unfoldMs = 600
/** So long after rows came and went the browser may scroll by itself. */
const rearrangeMs = 250

/** The element that scrolls, as far as the reader's place in it goes. */
export interface Scroller {
  readonly scrollTop: number
  readonly scrollHeight: number
  readonly clientHeight: number
  scrollTo(options: { top: number; behavior?: 'auto' | 'smooth' }): void
}

/** A row of the thread, and how far below the scroller's top edge it begins. */
interface RowPlace {
  seq: number
  offset: number
}

/** The rows in the scroller: with them the reader's place is kept whatever changes its size above. */
export interface ThreadRows {
  /** The given row when it is in sight, else the first one that is. */
  firstVisibleSeqAnchor(seq?: number): RowPlace | undefined
  /** Where a row begins by now; nothing when it has gone. */
  offsetOf(seq: number): number | undefined
}

interface PositionView {
  /** The reader went up on purpose: what comes in doesn't move the thread. */
  away: boolean
  /** So far from the end that a button to go there helps. */
  canJump: boolean
}

/** Where the reader is in a thread. At its end the thread follows what comes in; anywhere else it stays. */
export class ThreadPosition extends Store<PositionView> {
  #scroller: Scroller | undefined
  #rows: ThreadRows | undefined
  #isInUse = () => false
  /** What the reader looks at while away from the end, or was led to with the end in sight. */
  #place: RowPlace | undefined
  /** Nothing follows while this holds, wherever the reader is. */
  #isFrozen = false
  #glidingUntil = Number.NEGATIVE_INFINITY
  #last = { top: 0, content: 0, box: 0 }
  #lastGesture = Number.NEGATIVE_INFINITY
  #touch: { content: number; wasFollowing: boolean; hasMoved: boolean } | undefined
  #heldDistance: number | undefined
  #unfoldedAt = Number.NEGATIVE_INFINITY
  #rearrangedAt = Number.NEGATIVE_INFINITY

  /**
   * For `gestureMs` after the hand has moved the thread, its scrolling counts as the reader's. Without `hasEnd` its last
   * row isn't the newest: whoever gets there reads on, and isn't carried along with what comes in.
   */
  constructor(
    private readonly now: () => number,
    private readonly gestureMs = 600,
    private readonly hasEnd = () => true,
  ) {
    super({ away: false, canJump: false })
  }

  /** `isInUse` tells whether the reader writes in a field of the thread, or has selected words there. */
  attach(scroller: Scroller, rows?: ThreadRows, isInUse = () => false) {
    this.#scroller = scroller
    this.#rows = rows
    this.#isInUse = isInUse
  }

  get isFrozen() {
    return this.#isFrozen
  }

  get isFollowing() {
    return !this.snapshot().away
  }

  /** A finger lies on the thread, or something in it is in use: what is there mustn't move away. */
  get isHeld() {
    return this.#touch !== undefined || this.#isInUse()
  }

  scrollToBottom(behavior: 'auto' | 'smooth' = 'auto') {
    const scroller = this.#scroller
    this.#lastGesture = Number.NEGATIVE_INFINITY
    this.#heldDistance = undefined
    this.#unfoldedAt = Number.NEGATIVE_INFINITY
    this.#place = undefined
    this.#glidingUntil = Number.NEGATIVE_INFINITY
    scroller?.scrollTo({ top: scroller.scrollHeight, behavior })
    this.change({ away: this.#isFrozen || !this.hasEnd(), canJump: false })
  }

  /** Lets what came in slide into sight, unless there is more of it than fits. */
  glideToEnd() {
    const scroller = this.#scroller
    if (!scroller || !this.isFollowing || this.isHeld || this.#isUnfolding) return
    if (scrollMetrics(scroller).distance >= scroller.clientHeight) return this.scrollToBottom()
    this.scrollToBottom('smooth')
    this.#glidingUntil = this.now() + glideMs
  }

  /** The thread stands still, with a row where it is, until it is thawed. */
  freeze(seq?: number) {
    this.#isFrozen = true
    this.captureThreadAnchor(seq)
  }

  thaw(seq?: number) {
    this.captureThreadAnchor(seq)
    this.#isFrozen = false
  }

  /** Whatever changes above or below: this row, or the first one in sight, stays where it is. */
  captureThreadAnchor(seq?: number) {
    this.#place = this.#rows?.firstVisibleSeqAnchor(seq)
    this.change({ away: true })
  }

  /** Shows a row in the middle. */
  showRow(seq: number) {
    const scroller = this.#scroller
    const offset = this.#rows?.offsetOf(seq)
    if (!scroller || offset === undefined) return
    this.leaveEnd()
    scroller.scrollTo({ top: scroller.scrollTop + offset - scroller.clientHeight * middle })
    // Where everything fits, no scrolling tells that the end is in sight.
    this.updateStickToBottom()
    // There what loads late would carry the row off; a longer thread goes along with its end.
    const fits = scrollMetrics(scroller).maxTop === 0
    if (fits || !this.isFollowing) this.#place = this.#rows?.firstVisibleSeqAnchor(seq)
  }

  /** What comes in at the end in sight matters more than the row that the reader was led to. */
  releaseRow() {
    this.#place = undefined
  }

  updateStickToBottom() {
    const scroller = this.#scroller
    if (!scroller?.clientHeight) return
    const { scrollHeight: content, clientHeight: box } = scroller
    const { top, distance } = scrollMetrics(scroller)
    const last = this.#last
    this.#last = { top, content, box }
    // Where no size changed, only a hand moves the thread: on its bar, or with the keys.
    const isOnlyMoved = content === last.content && box === last.box
    const isRearranging = this.now() - this.#rearrangedAt < rearrangeMs
    const byHand = (isOnlyMoved && !isRearranging) || this.now() - this.#lastGesture <= this.gestureMs
    const { away: wasAway } = this.snapshot()
    this.#show(followStateAfterScroll({ lastTop: last.top, top, distance, away: wasAway, byHand }).away)
    const isCarriedOff = isRearranging && !byHand && this.isFollowing && distance >= snapPx
    if (isCarriedOff && !this.isHeld && !this.#isUnfolding) this.scrollToBottom()
    if (!this.isFollowing) this.#place = this.#rows?.firstVisibleSeqAnchor()
    else this.#place &&= wasAway ? undefined : this.#rows?.firstVisibleSeqAnchor(this.#place.seq)
  }

  /** Rows come and go: the browser keeps the others in place, which looks as if a hand scrolled. */
  rearranged() {
    this.#rearrangedAt = this.now()
  }

  /** What the thread holds, or its box, has another size. */
  resized() {
    const scroller = this.#scroller
    if (!scroller?.clientHeight) return
    const held = this.#heldDistance
    this.#heldDistance = undefined
    if (held !== undefined) scroller.scrollTo({ top: scroller.scrollHeight - held })
    else if (this.#isUnfolding) return this.#show(scrollMetrics(scroller).distance >= tailFollowZonePx)
    else if (!this.isFollowing || this.#place) {
      this.#restoreSeqAnchor(scroller)
      if (scrollMetrics(scroller).distance >= tailFollowZonePx) this.change({ away: true })
    } else if (this.#isInUse()) {
      if (scrollMetrics(scroller).distance >= tailFollowZonePx) this.captureThreadAnchor()
    } else if (!this.#touch && this.now() >= this.#glidingUntil) this.scrollToBottom()
    this.#show()
  }

  #restoreSeqAnchor(scroller: Scroller) {
    const offset = this.#place && this.#rows?.offsetOf(this.#place.seq)
    if (offset === undefined) return
    const drift = offset - this.#place!.offset
    if (Math.abs(drift) >= 0.5) scroller.scrollTo({ top: scroller.scrollTop + drift })
  }

  /** Older messages are about to come in above: what is in sight stays where it is. */
  holdPlace() {
    const scroller = this.#scroller
    if (scroller) this.#heldDistance = scroller.scrollHeight - scroller.scrollTop
  }

  /** The reader goes to a place further up: whatever comes in doesn't take him away from there. */
  leaveEnd() {
    this.#heldDistance = undefined
    this.#place = undefined
    this.#lastGesture = this.now()
    this.change({ away: true })
  }

  /** The reader opens something in the thread, to read it from its beginning. */
  unfolded() {
    if (this.isFollowing) this.#unfoldedAt = this.now()
  }

  get #isUnfolding() {
    return this.now() - this.#unfoldedAt < unfoldMs
  }

  touchStarted() {
    this.#lastGesture = Number.NEGATIVE_INFINITY
    this.#touch = {
      content: this.#scroller?.scrollHeight ?? 0,
      wasFollowing: this.isFollowing,
      hasMoved: false,
    }
  }

  /** A finger or a wheel moves the thread, `towardsStart` or back. */
  moved(towardsStart: boolean) {
    this.#lastGesture = this.now()
    if (this.#touch) this.#touch.hasMoved = true
    const scroller = this.#scroller
    if (!towardsStart || !scroller) return
    const { top, maxTop } = scrollMetrics(scroller)
    const isPulledBeyondEnd = scroller.scrollTop > maxTop + 0.5
    if (top > 0 && !isPulledBeyondEnd) this.change({ away: true })
  }

  /** What came in while the finger lay on the thread is shown now. */
  touchEnded() {
    const touch = this.#touch
    const scroller = this.#scroller
    this.#touch = undefined
    if (!touch || !scroller) return
    if (touch.hasMoved) this.#lastGesture = this.now()
    const hasGrown = Math.abs(scroller.scrollHeight - touch.content) >= snapPx
    if (!hasGrown || !touch.wasFollowing || !this.isFollowing || this.#isUnfolding || this.isHeld) return
    if (scrollMetrics(scroller).distance >= snapPx) this.scrollToBottom()
  }

  #show(isAway = this.snapshot().away) {
    const { distance } = scrollMetrics(this.#scroller!)
    const away = isAway || this.#isFrozen || !this.hasEnd()
    this.change({ away, canJump: shouldShowJumpToBottom(this.snapshot().canJump, distance, away) })
  }
}
