import type { Clock } from '#platform/clock.ts'
import type { Point } from '../desktop/layout/scene.ts'
import { FingerPair } from '../FingerPair.ts'
import type { DirectInput, WheelTurn } from './browserInput.ts'
import { type PictureView, pinchedPicture } from './pictureView.ts'

interface Options {
  add: (input: DirectInput | WheelTurn, frameId: string) => void
  /** The picture that can be touched just now. */
  frameId: () => string | undefined
  /** Where on the picture a point of the window lies, in parts of it. */
  place: (point: Point) => Point
  view: () => PictureView
  zoom: (to: Pick<PictureView, 'zoom' | 'scrollLeft' | 'scrollTop'>) => void
  randomId: () => string
  /** A finger may be the first of two: its touch waits a moment before it reaches the page. */
  holdsTouch: () => boolean
  clock: Clock
}

const holdMs = 250
/** So far a finger may move without beginning to drag. */
const stillPixels = 10
const betweenMovesMs = 16
/** So far two fingers may go together before they scroll. */
const slopPx = 10

/** One finger or the mouse acts on the page, two fingers enlarge its picture or scroll it. */
export class PagePointers {
  readonly #points = new Map<number, Point>()
  #gesture: { id: number; frameId: string; input: DirectInput } | undefined
  /** The touch that waits, and where it is. */
  #held: { start: Point; send: () => void; cancel: () => void } | undefined
  #movedAt = 0
  #pair: FingerPair | undefined
  /** A second finger came: the rest does nothing until all are up. */
  #isShared = false

  constructor(private readonly options: Options) {}

  /** One finger or the mouse is at it. */
  get isActing() {
    return this.#gesture !== undefined
  }

  down(id: number, point: Point, pointer: DirectInput['pointer']) {
    const { frameId, place, randomId } = this.options
    this.#points.set(id, point)
    if (this.#points.size > 1) {
      this.cancel()
      this.#pair = this.#isShared ? undefined : this.#join()
      this.#isShared = true
      return
    }
    const frame = frameId()
    if (!frame) return
    const input = {
      type: 'direct',
      interactionId: randomId(),
      pointer,
      phase: 'start',
      ...place(point),
    } as const
    this.#gesture = { id, frameId: frame, input }
    if (pointer === 'touch' && this.options.holdsTouch()) this.#hold(point, input, frame)
    else this.options.add(input, frame)
  }

  #join() {
    const { clock, view } = this.options
    const before = view()
    return new FingerPair(this.#points, { slopPx, clock, onMove: (pair) => this.#movePair(pair, before) })
  }

  #movePair(pair: FingerPair, before: PictureView) {
    if (pair.mode === 'pinch') this.options.zoom(pinchedPicture(before, pair))
    if (pair.mode !== 'scroll') return
    const { x: dx, y: dy } = pair.scrolled()
    const frame = this.options.frameId()
    if (frame && (dx || dy))
      this.options.add({ type: 'wheel', ...this.options.place(pair.centre), dx, dy }, frame)
  }

  #hold(start: Point, input: DirectInput, frameId: string) {
    const send = () => {
      this.#letGo()
      this.options.add(input, frameId)
    }
    this.#held = { start, send, cancel: this.options.clock.after(holdMs, send) }
  }

  #letGo() {
    this.#held?.cancel()
    this.#held = undefined
  }

  move(id: number, point: Point) {
    if (!this.#points.has(id)) return
    this.#points.set(id, point)
    if (this.#gesture?.id === id) this.#drag(point)
    else this.#pair?.move(id, point)
  }

  #drag(point: Point) {
    const now = this.options.clock.now()
    const held = this.#held?.start
    const isStill = held && Math.hypot(point.x - held.x, point.y - held.y) < stillPixels
    if (isStill || now - this.#movedAt < betweenMovesMs) return
    this.#movedAt = now
    this.#tell('move', point)
  }

  up(id: number) {
    const point = this.#points.get(id)
    if (!point) return
    if (this.#gesture?.id === id) {
      this.#tell('end', point)
      this.#gesture = undefined
    }
    this.#pair?.look()
    this.#lift(id)
  }

  /** The system took the finger for something else. */
  lose(id: number) {
    if (this.#gesture?.id === id) this.cancel()
    this.#lift(id)
  }

  #lift(id: number) {
    this.#points.delete(id)
    this.#pair?.drop()
    this.#pair = undefined
    if (this.#points.size === 0) this.#isShared = false
  }

  /** Lets go of the page without a tap. */
  cancel() {
    const point = this.#gesture && this.#points.get(this.#gesture.id)
    // The page never hears of a touch that was still waiting.
    if (this.#held) this.#letGo()
    else if (point) this.#tell('cancel', point)
    this.#gesture = undefined
    this.#pair?.drop()
  }

  #tell(phase: DirectInput['phase'], point: Point) {
    const { input, frameId } = this.#gesture!
    this.#held?.send()
    this.options.add({ ...input, phase, ...this.options.place(point) }, frameId)
  }
}
