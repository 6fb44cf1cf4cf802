import { type Clock, monotonicClock } from '#platform/clock.ts'
import { clamp } from '#shared/clamp.ts'
import { distance } from '#shared/points.ts'
import { FingerPair } from '../../FingerPair.ts'
import { type Point, unmoved, type ViewTransform } from '../layout/scene.ts'
import {
  clampWheel,
  type RemoteButton,
  type RemoteInput,
  type RemotePointerInput,
} from '../protocol/remoteInput.ts'
import { pinchedView, type Viewport } from './pinchedView.ts'

const longPressMs = 400
const twoFingerTapMs = 300
/** A finger that moved less than this rests. */
const slopPx = 7

/** A mouse mode makes the phone a trackpad; in touch mode the finger is the pointer. */
export type ControlMode = 'mouse' | 'touch'

/** All points are those of the scene; those on the computer's display are in parts of its size. */
interface Surroundings {
  send: (input: RemoteInput) => void
  /** Where on the computer's display a point lies. */
  map: (point: Point) => Point
  viewport: () => Viewport
  /** Shows the picture as the fingers zoomed and moved it. */
  view: (transform: ViewTransform) => void
  cursorChanged?: (cursor: Point) => void
  /** The computer was told to let go of everything. */
  released?: () => void
  longDragChanged?: (dragging: boolean) => void
}

interface Finger {
  start: Point
  last: Point
}

/** Makes mouse events for the computer out of fingers, and keeps how the picture is zoomed on the phone. */
export class TouchGestureMapper {
  mode: ControlMode = 'mouse'
  /** The computer's pointer as last sent. */
  cursor: Point = { x: 0.5, y: 0.5 }
  transform: ViewTransform = unmoved
  /** In the order in which they landed. */
  readonly #fingers = new Map<number, Finger>()
  #pair: FingerPair | undefined
  #startedAt = 0
  /** The only finger has left the place where it landed. */
  #hasMoved = false
  /** The fingers that are down have done their part and click no more. */
  #consumed = false
  #canBeTwoFingerTap = false
  /** A gesture holds the left button. */
  #down = false
  /** The drag-lock button does. */
  #dragHeld = false
  #longDragging = false
  #stopLongPress = () => {}

  constructor(
    private readonly around: Surroundings,
    private readonly clock: Clock = monotonicClock,
  ) {}

  start(id: number, point: Point) {
    if (this.#fingers.has(id)) return
    this.#fingers.set(id, { start: point, last: point })
    if (this.#fingers.size === 1) this.#startFirst(point)
    else this.#startAnother()
  }

  #startFirst(point: Point) {
    this.#startedAt = this.clock.now()
    this.#hasMoved = this.#consumed = this.#canBeTwoFingerTap = false
    if (this.mode === 'touch') this.#moveCursor(this.around.map(point))
    if (this.#dragHeld) return
    this.#stopLongPress()
    this.#stopLongPress = this.clock.after(longPressMs, () => {
      if (this.#fingers.size !== 1 || this.#hasMoved || this.#consumed) return
      this.#down = true
      this.pointer('down', this.cursor)
      this.#setLongDragging(true)
    })
  }

  #startAnother() {
    const isPair = this.#fingers.size === 2 && !this.#consumed
    this.#canBeTwoFingerTap = isPair && !this.#hasMoved && !this.#down && !this.#dragHeld
    this.#stopLongPress()
    this.#consumed = true
    this.#releaseAll()
    this.#dropPair()
    if (!isPair) return
    const { transform } = this
    this.#pair = new FingerPair(
      [...this.#fingers].map(([id, { last }]) => [id, last]),
      { slopPx, clock: this.clock, onMove: (pair, before) => this.#movePair(pair, before, transform) },
    )
  }

  move(id: number, point: Point) {
    const finger = this.#fingers.get(id)
    if (!finger) return
    const before = finger.last
    finger.last = point
    const hasLeft = distance(point, finger.start) >= slopPx
    if (hasLeft) this.#canBeTwoFingerTap = false
    if (this.#pair) return this.#pair.move(id, point)
    if (this.#consumed || !(this.#hasMoved || this.#longDragging || hasLeft)) return
    this.#stopLongPress()
    // The way to the edge of the resting place counts as well.
    if (this.mode === 'touch') this.#drag(finger.start, point)
    else this.#slide(this.#hasMoved ? before : finger.start, point)
    this.#hasMoved = true
  }

  #drag(start: Point, point: Point) {
    if (!this.#down && !this.#dragHeld) {
      this.pointer('down', this.around.map(start))
      this.#down = true
    }
    this.pointer('move', this.around.map(point))
  }

  #slide(from: Point, to: Point) {
    const { width, height } = this.around.viewport()
    this.pointer('move', {
      x: clamp(this.cursor.x + (to.x - from.x) / Math.max(1, width), 0, 1),
      y: clamp(this.cursor.y + (to.y - from.y) / Math.max(1, height), 0, 1),
    })
  }

  #movePair(pair: FingerPair, before: FingerPair['mode'], transform: ViewTransform) {
    if (pair.hasMoved) this.#canBeTwoFingerTap = false
    if (pair.mode === 'pinch') this.#show(pinchedView(transform, pair, this.around.viewport()))
    if (pair.mode !== 'scroll') return
    // The computer scrolls what lies under its pointer.
    if (before === 'pending' && this.mode === 'touch') this.pointer('move', this.around.map(pair.start))
    const { x, y } = pair.scrolled()
    if (x || y) this.around.send({ type: 'wheel', dx: clampWheel(x), dy: clampWheel(y) })
  }

  /** The finger went up, or the system took it away. */
  end(id: number, cancelled = false, point?: Point) {
    const finger = this.#fingers.get(id)
    if (!finger) return
    const acts = this.#hasMoved || this.#down || this.#dragHeld
    if (!cancelled && !this.#consumed && acts && point && distance(point, finger.last) > 0) {
      this.move(id, point)
    }
    if (!cancelled && this.#pair?.mode !== 'pending') this.#pair?.look()
    this.#dropPair()
    this.#stopLongPress()
    this.#fingers.delete(id)
    if (cancelled) {
      this.#consumed = true
      this.#canBeTwoFingerTap = false
      this.#releaseAll()
    }
    if (this.#fingers.size === 0) this.#endLast()
  }

  #endLast() {
    const isQuick = this.clock.now() - this.#startedAt <= twoFingerTapMs
    if (this.#down) this.pointer('up', this.cursor)
    else if (this.#canBeTwoFingerTap && isQuick) this.click(2)
    else if (!this.#consumed && !this.#hasMoved) this.click(0)
    this.#down = this.#consumed = this.#canBeTwoFingerTap = false
    this.#setLongDragging(false)
  }

  /** Drops every gesture; nothing stays held on the computer. */
  cancel() {
    this.#stopLongPress()
    this.#dropPair()
    this.#fingers.clear()
    this.#consumed = this.#canBeTwoFingerTap = false
    this.#releaseAll()
  }

  click(button: RemoteButton = 0) {
    const isHeld = this.#down || this.#dragHeld
    if (isHeld && button === 0) return
    if (isHeld) this.#releaseAll()
    this.pointer('down', this.cursor, button)
    this.pointer('up', this.cursor, button)
  }

  /** Presses or releases a button where the pointer is, until told otherwise. */
  button(pressed: boolean, button: RemoteButton = 0) {
    if (button === 0) {
      this.#stopLongPress()
      this.#dragHeld = pressed
      this.#down = false
      this.#setLongDragging(false)
    }
    this.pointer(pressed ? 'down' : 'up', this.cursor, button)
  }

  resetView() {
    this.#show(unmoved)
  }

  #show(transform: ViewTransform) {
    this.transform = transform
    this.around.view(transform)
  }

  #moveCursor(cursor: Point) {
    this.cursor = cursor
    this.around.cursorChanged?.(cursor)
  }

  /** Has the computer's mouse do this at a place of its display. */
  pointer(phase: RemotePointerInput['phase'], at: Point, button: RemoteButton = 0) {
    this.#moveCursor(at)
    this.around.send({ type: 'pointer', phase, x: at.x, y: at.y, button })
  }

  #releaseAll() {
    this.#down = this.#dragHeld = false
    this.#setLongDragging(false)
    this.around.send({ type: 'release' })
    this.around.released?.()
  }

  #setLongDragging(dragging: boolean) {
    if (dragging === this.#longDragging) return
    this.#longDragging = dragging
    this.around.longDragChanged?.(dragging)
  }

  #dropPair() {
    this.#pair?.drop()
    this.#pair = undefined
  }
}
