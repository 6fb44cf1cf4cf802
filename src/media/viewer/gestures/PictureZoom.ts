import { clamp } from '#shared/clamp.ts'
import type { Movable } from './Mover.ts'
import {
  atRest,
  flingStep,
  maxViewerZoom,
  minViewerZoom,
  type Point,
  panBounds,
  pullAt,
  rubberBand,
  type Size,
  type ViewerTransform,
  zoomAroundPoint,
} from './zoom.ts'

const viewerSettleMs = 220
const doubleTapZoom = 2.5
const restingThreshold = 1.05
const doubleTapReset = 1.1
const pinchFloor = 0.6
const middle: Point = { x: 0, y: 0 }

/** Runs something at the next frame, with the time in ms; the answer takes it back. */
export type NextFrame = (run: (time: number) => void) => () => void

const nextFrame: NextFrame = (run) => {
  const frame = requestAnimationFrame(run)
  return () => cancelAnimationFrame(frame)
}

export interface ZoomLimits {
  most: number
  /** How small a picture gets under two fingers, as part of its resting size. */
  floor: number
  /** What a double tap on a picture at rest enlarges it to. */
  doubleTap: number
}

interface Pinch {
  from: ViewerTransform
  focus: Point
  distance: number
}

/** One picture under the fingers: made larger, moved about, let go. Points are counted from the middle of the stage. */
export class PictureZoom {
  protected at = atRest
  protected stage: Size = { width: 0, height: 0 }
  protected picture: Size = { width: 0, height: 0 }
  /** How far below the middle of the stage the page has laid the picture out. */
  protected laidAt = 0
  #finger = middle
  #pinch: Pinch | undefined
  #endFling = () => {}

  constructor(
    protected readonly element: Movable,
    private readonly limits: ZoomLimits = {
      most: maxViewerZoom,
      floor: pinchFloor,
      doubleTap: doubleTapZoom,
    },
    private readonly frame: NextFrame = nextFrame,
  ) {}

  /** The size at which the whole picture is seen. */
  get fit() {
    return minViewerZoom
  }

  get scale() {
    return this.at.scale
  }

  /** Whether one finger moves the picture rather than the pages. */
  get isZoomed() {
    return this.at.scale > this.fit * restingThreshold
  }

  /** Whether a pull downwards may close the viewer. */
  get canDismiss() {
    return !this.isZoomed
  }

  /** Where a second tap would do nothing, the first one needn't wait for it. */
  get answersDoubleTap() {
    return this.isZoomed || this.limits.doubleTap > minViewerZoom
  }

  /** Whether the page scrolls this picture by itself. */
  get scrolls() {
    return false
  }

  /** Tells the sizes at scale 1. Whatever changes them, a turned screen for one, what was seen stays in view. */
  lay(stage: Size, picture: Size) {
    const wider = this.picture.width ? picture.width / this.picture.width : 1
    const changed =
      stage.width !== this.stage.width ||
      stage.height !== this.stage.height ||
      picture.width !== this.picture.width
    this.stage = stage
    this.picture = picture
    if (!changed || this.at === atRest) return
    this.#endFling()
    this.place(this.inside({ ...this.at, x: this.at.x * wider, y: this.at.y * wider }))
  }

  /** Back to how it was shown first, at once. */
  reset() {
    this.#endFling()
    this.#pinch = undefined
    this.place(atRest)
  }

  /** A finger takes hold of the picture. */
  grab() {
    this.#endFling()
    const { minX, maxX, minY, maxY } = this.bounds()
    this.#finger = {
      x: pullAt(this.at.x, minX, maxX, this.stage.width),
      y: pullAt(this.at.y, minY, maxY, this.stage.height),
    }
  }

  /** One finger moves it; beyond the edges it gives way less and less. */
  drag(dx: number, dy: number) {
    if (this.element.gliding) return
    this.#finger = { x: this.#finger.x + dx, y: this.#finger.y + dy }
    const { minX, maxX, minY, maxY } = this.bounds()
    this.place({
      scale: this.at.scale,
      x: rubberBand(this.#finger.x, minX, maxX, this.stage.width),
      y: rubberBand(this.#finger.y, minY, maxY, this.stage.height),
    })
  }

  startPinch(focus: Point, distance: number) {
    this.#endFling()
    this.at = this.#moved(this.element.hold(), this.laidAt)
    this.#pinch = { from: this.at, focus, distance }
  }

  pinch(focus: Point, distance: number) {
    if (!this.#pinch) return
    const { from, focus: start, distance: before } = this.#pinch
    const { floor, most } = this.limits
    const scale = clamp((from.scale * distance) / before, floor * this.fit, most)
    const still = zoomAroundPoint(from.x, from.y, from.scale, start.x, start.y, scale)
    this.place({ scale, x: still.x + focus.x - start.x, y: still.y + focus.y - start.y })
  }

  /** What two fingers, or a gesture that broke off, left behind comes to rest. */
  settle(_fingersLeft = false) {
    this.#pinch = undefined
    if (this.isZoomed) this.zoomTo(this.at.scale)
    else this.rest()
  }

  /** The last finger leaves, with its speed in px per ms. */
  release(vx: number, vy: number) {
    if (this.element.gliding) return
    let last = performance.now()
    let speed = { x: vx, y: vy }
    const step = (time: number) => {
      const dt = clamp(time - last, 1, 48)
      last = time
      const { minX, maxX, minY, maxY } = this.bounds()
      const x = flingStep(this.at.x, speed.x, dt, minX, maxX)
      const y = flingStep(this.at.y, speed.y, dt, minY, maxY)
      speed = { x: x.v, y: y.v }
      this.place({ scale: this.at.scale, x: x.pos, y: y.pos })
      this.#endFling = x.done && y.done ? () => {} : this.frame(step)
    }
    this.#endFling = this.frame(step)
  }

  doubleTap(at: Point) {
    if (this.at.scale > doubleTapReset) this.rest()
    else this.zoomTo(this.limits.doubleTap, at)
  }

  /** Enlarges around a point that stays where it is, as far as the edges allow. */
  zoomTo(wanted: number, focus = middle) {
    const scale = clamp(wanted, Math.min(minViewerZoom, this.fit), this.limits.most)
    const { x, y } = this.at
    const moved = scale <= this.fit ? middle : zoomAroundPoint(x, y, this.at.scale, focus.x, focus.y, scale)
    this.glide(this.inside({ scale, ...moved }))
  }

  /** Enlarges at once, step by step, around where the mouse is. */
  wheel(focus: Point, factor: number) {
    this.#endFling()
    const scale = clamp(this.at.scale * factor, this.fit, this.limits.most)
    const moved =
      scale <= this.fit
        ? middle
        : zoomAroundPoint(this.at.x, this.at.y, this.at.scale, focus.x, focus.y, scale)
    this.place(this.inside({ scale, ...moved }))
  }

  /** Keys move an enlarged picture in steps. */
  nudge(dx: number, dy: number) {
    if (this.isZoomed) this.glide(this.inside({ ...this.at, x: this.at.x + dx, y: this.at.y + dy }))
  }

  protected rest() {
    this.glide(atRest)
  }

  protected bounds(scale = this.at.scale) {
    return panBounds(this.picture.width, this.picture.height, this.stage.width, this.stage.height, scale)
  }

  protected inside({ scale, x, y }: ViewerTransform): ViewerTransform {
    const { minX, maxX, minY, maxY } = this.bounds(scale)
    return { scale, x: clamp(x, minX, maxX), y: clamp(y, minY, maxY) }
  }

  protected place(at: ViewerTransform) {
    this.at = at
    this.element.place(this.#moved(at, -this.laidAt))
  }

  protected glide(to: ViewerTransform, arrived?: () => void) {
    this.#endFling()
    this.at = to
    this.element.glide(this.#moved(to, -this.laidAt), { ms: viewerSettleMs, arrived })
  }

  #moved = (at: ViewerTransform, by: number) => (by ? { ...at, y: at.y + by } : at)
}
