import { clamp } from '#shared/clamp.ts'
import type { Movable } from './Mover.ts'
import { PictureZoom } from './PictureZoom.ts'
import { atRest, type Point, type Size, zoomAroundPoint } from './zoom.ts'

/** The part of the page in which a long picture scrolls like any text. */
export interface Column {
  scrollTop: number
  /** Whether a finger scrolls it; meanwhile gestures leave the picture alone. */
  scrolls: boolean
}

/** A line this thin can still be seen. */
const thinnest = 2

/**
 * A picture much longer than the screen: as wide as the stage it scrolls by itself. Two fingers or a double tap lift
 * it out of its column, until it is back at that width.
 */
export class LongPictureZoom extends PictureZoom {
  constructor(
    element: Movable,
    private readonly column: Column,
  ) {
    super(element)
  }

  override get fit() {
    const { width, height } = this.picture
    return height ? Math.min(1, Math.max(this.stage.height / height, thinnest / width)) : 1
  }

  override get scrolls() {
    return this.column.scrolls
  }

  override get isZoomed() {
    return !this.column.scrolls && super.isZoomed
  }

  override get canDismiss() {
    return this.column.scrolls ? this.column.scrollTop <= 1 : !this.isZoomed
  }

  override lay(stage: Size, picture: Size) {
    const wider = this.picture.width ? picture.width / this.picture.width : 1
    const top = this.column.scrolls ? this.column.scrollTop : this.#scrollTop(this.at.y / this.at.scale)
    const changed = stage.height !== this.stage.height || wider !== 1
    this.stage = stage
    this.picture = picture
    if (changed) this.#scrollTo(top * wider)
  }

  override reset() {
    super.reset()
    this.#scrollTo(0)
  }

  override startPinch(focus: Point, distance: number) {
    this.#lift()
    super.startPinch(focus, distance)
  }

  override settle(fingersLeft = false) {
    if (this.column.scrolls) return
    if (fingersLeft || this.scale > 1.05) this.zoomTo(this.scale)
    else if (this.scale >= (this.fit + 1) / 2) this.#fitWidth({ x: 0, y: 0 })
    else this.zoomTo(this.fit)
  }

  override release(vx: number, vy: number) {
    if (this.scale > 1.05) super.release(vx, vy)
    else this.settle()
  }

  override doubleTap(at: Point) {
    if (!this.column.scrolls) return this.#fitWidth(at)
    this.#lift()
    this.zoomTo(this.fit)
  }

  override zoomTo(scale: number, focus?: Point) {
    this.#lift()
    super.zoomTo(scale, focus)
  }

  override wheel(focus: Point, factor: number) {
    this.#lift()
    super.wheel(focus, factor)
  }

  override nudge(dx: number, dy: number) {
    if (this.column.scrolls) this.column.scrollTop -= dy
    else super.nudge(dx, dy)
  }

  get #overhang() {
    return Math.max(0, this.picture.height - this.stage.height)
  }

  #scrollTop = (y: number) => clamp(this.#overhang / 2 - y, 0, this.#overhang)

  /** Takes the picture out of its column without moving it. */
  #lift() {
    if (!this.column.scrolls) return
    this.laidAt = this.#overhang / 2 - this.column.scrollTop
    this.column.scrolls = false
    this.at = { scale: 1, x: 0, y: this.laidAt }
  }

  #scrollTo(top: number) {
    this.column.scrolls = true
    this.laidAt = 0
    this.place(atRest)
    this.column.scrollTop = top
  }

  #fitWidth(focus: Point) {
    const { x, y, scale } = this.at
    const { minY, maxY } = this.bounds(1)
    const to = { scale: 1, x: 0, y: clamp(zoomAroundPoint(x, y, scale, focus.x, focus.y, 1).y, minY, maxY) }
    this.glide(to, () => this.#scrollTo(this.#scrollTop(to.y)))
  }
}
