import type { Clock } from '#platform/clock.ts'
import { distance, middleOf } from '#shared/points.ts'
import type { DismissDrag } from './DismissDrag.ts'
import { isDismissStart } from './dismiss.ts'
import type { PageStrip } from './PageStrip.ts'
import type { PictureZoom } from './PictureZoom.ts'
import { isHorizontalSwipe, swipeVelocity } from './swipe.ts'
import type { Point } from './zoom.ts'

const longPressMs = 500
/** Within this way a finger counts as still, and a long picture's scrolling as undecided. */
const stillDistance = 10
const singleTapDelayMs = 260
const doubleTapDistance = 40
/** A finger that rested this long before it left throws nothing. */
const restMs = 100

export interface Presses {
  /** A finger that stays where it came down. */
  hold?: () => void
  /** One tap that no second one follows. */
  tap?: () => void
}

/** What a touch has turned out to be; undefined while that is open, and while it moves an enlarged picture. */
type Mode = 'hold' | 'page' | 'dismiss' | 'scroll' | undefined

interface Finger {
  start: Point
  /** Where what it moves began to follow: systems keep back the first few px of a touch. */
  origin: Point | undefined
  last: Point
  at: number
  vx: number
  vy: number
  /** Whether it has been alone and still, so that its end is a tap. */
  taps: boolean
}

/** Tells what fingers want and hands it on. Points are px from the middle of the stage, times are ms. */
export class ViewerGestures {
  presses: Presses = {}
  #zoom: PictureZoom | undefined
  #mode: Mode
  #finger: Finger | undefined
  #pinching = false
  #stopPress = () => {}
  /** A tap that may still become a double one, and the one before the finger that is down now. */
  #tap: { point: Point; cancel: () => void } | undefined
  #before: Point | undefined

  constructor(
    private readonly strip: PageStrip,
    private readonly dismiss: DismissDrag,
    private readonly clock: Clock,
  ) {}

  get zoom() {
    return this.#zoom
  }

  /** The picture in the middle is the one that gestures move. */
  show(zoom: PictureZoom) {
    this.#zoom = zoom
    return () => {
      if (this.#zoom === zoom) this.#zoom = undefined
    }
  }

  start(points: readonly Point[], at: number) {
    if (this.dismiss.leaving || points.length > 2) return
    this.#stopPress()
    this.#tap?.cancel()
    this.#before = this.#tap?.point
    this.#tap = undefined
    this.#zoom?.grab()
    const turning = this.strip.grab()
    if (points.length === 2) return this.#startPinch(points[0]!, points[1]!)
    this.#begin(points[0]!, at, !turning)
    this.#mode = turning ? 'page' : undefined
    this.#stopPress = this.clock.after(longPressMs, () => {
      // What it has caught or moved would stay where it is.
      if (this.#mode) return
      this.#mode = 'hold'
      this.presses.hold?.()
    })
  }

  /** Tells whether the gesture is the viewer's own, so that the page must not scroll. */
  move(points: readonly Point[], at: number) {
    if (this.#pinching) {
      const [a, b] = points
      if (a && b) this.#zoom?.pinch(middleOf(a, b), distance(a, b))
      return true
    }
    const finger = this.#finger
    const [point] = points
    if (!finger || !point || this.#mode === 'scroll') return false
    if (this.#mode === 'hold') return true

    const dx = point.x - finger.start.x
    const dy = point.y - finger.start.y
    const stepX = point.x - finger.last.x
    const stepY = point.y - finger.last.y
    const ms = at - finger.at
    finger.vx = swipeVelocity(finger.vx, stepX, ms)
    finger.vy = swipeVelocity(finger.vy, stepY, ms)
    finger.last = point
    finger.at = at
    if (Math.hypot(dx, dy) > stillDistance) {
      finger.taps = false
      this.#stopPress()
    }

    if (!this.#mode) {
      this.#mode = this.#decide(dx, dy)
      if (this.#mode) finger.origin = undefined
    }
    if (finger.origin) this.#follow(point.x - finger.origin.x, point.y - finger.origin.y, stepX, stepY)
    else finger.origin = point
    return this.#mode ? this.#mode !== 'scroll' : !this.#mayScroll(dx, dy)
  }

  /** Fingers left; `points` are those that stay. */
  end(points: readonly Point[], at: number) {
    this.#stopPress()
    if (points.length > 0) {
      if (!this.#pinching || points.length > 1) return
      this.#pinching = false
      this.#zoom?.settle(true)
      this.#zoom?.grab()
      this.#begin(points[0]!, at, false)
      return
    }
    const finger = this.#finger
    const mode = this.#mode
    const pinching = this.#pinching
    this.#forget()
    if (pinching) return this.#zoom?.settle()
    if (!finger || mode === 'hold' || mode === 'scroll') return
    const rested = at - finger.at > restMs
    const [vx, vy] = rested ? [0, 0] : [finger.vx, finger.vy]
    const dx = finger.last.x - finger.start.x
    const dy = finger.last.y - finger.start.y
    if (mode === 'dismiss') this.dismiss.release(dy, vy)
    else if (mode === 'page') this.strip.release(dx, dy, vx)
    else {
      if (this.#zoom?.isZoomed) this.#zoom.release(vx, vy)
      if (finger.taps) this.#tapped(finger.start)
    }
  }

  /** The system took the touch, or the viewer closes. */
  cancel() {
    const mode = this.#mode
    this.#stopPress()
    this.#forget()
    if (this.dismiss.leaving) return
    if (mode === 'dismiss') this.dismiss.settle()
    this.strip.settle()
    if (mode !== 'scroll') this.#zoom?.settle()
  }

  #follow(dx: number, dy: number, stepX: number, stepY: number) {
    if (this.#mode === 'dismiss') this.dismiss.follow(dx, dy)
    else if (this.#mode === 'page') this.strip.follow(dx)
    else if (this.#zoom?.isZoomed) this.#zoom.drag(stepX, stepY)
  }

  #begin(point: Point, at: number, taps: boolean) {
    this.#finger = { start: point, origin: undefined, last: point, at, vx: 0, vy: 0, taps }
    this.#mode = undefined
  }

  #forget() {
    this.#finger = undefined
    this.#mode = undefined
    this.#pinching = false
    this.strip.letGo()
  }

  #startPinch(a: Point, b: Point) {
    if (this.#mode === 'dismiss') this.dismiss.settle()
    this.strip.settle()
    this.#forget()
    this.#pinching = true
    this.#zoom?.startPinch(middleOf(a, b), Math.max(1, distance(a, b)))
  }

  #decide(dx: number, dy: number): Mode {
    const zoom = this.#zoom
    if ((zoom?.canDismiss ?? true) && isDismissStart(dx, dy)) {
      this.dismiss.start()
      return 'dismiss'
    }
    if (!zoom?.isZoomed && this.strip.canTurn && isHorizontalSwipe(dx, dy)) return 'page'
    const isDecided = Math.max(Math.abs(dx), Math.abs(dy)) >= stillDistance
    return zoom?.scrolls && isDecided && this.#mayScroll(dx, dy) ? 'scroll' : undefined
  }

  /** A long picture scrolls up and down; sideways, and down from its top, there is nothing to scroll. */
  #mayScroll(dx: number, dy: number) {
    const zoom = this.#zoom
    if (!zoom?.scrolls || Math.abs(dx) > Math.abs(dy)) return false
    return dy < 0 || !zoom.canDismiss
  }

  #tapped(point: Point) {
    const before = this.#before
    if (this.#zoom && !this.#zoom.answersDoubleTap) return this.presses.tap?.()
    if (before && distance(before, point) < doubleTapDistance) return this.#zoom?.doubleTap(point)
    const cancel = this.clock.after(singleTapDelayMs, () => {
      this.#tap = undefined
      this.presses.tap?.()
    })
    this.#tap = { point, cancel }
  }
}
