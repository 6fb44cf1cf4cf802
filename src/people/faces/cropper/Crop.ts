import { type Point, panBounds, type Size, zoomAroundPoint } from '#media/viewer/gestures/zoom.ts'
import { clamp } from '#shared/clamp.ts'
import { distance, middleOf } from '#shared/points.ts'
import { Store } from '#shared/Store.ts'

const mostZoom = 4
const tapSlop = 8
const doubleTap = { ms: 300, reach: 40, zoom: 2, resting: 1.05 }
/** Fingers closer together would make the picture jump. */
const leastDistance = 12

interface View {
  /** On top of the size at which the picture just fills the frame. */
  zoom: number
  /** How far the picture's middle is from the frame's. */
  x: number
  y: number
  /** It glides to where a double tap has sent it. */
  glides: boolean
}

interface Pinch {
  from: View
  middle: Point
  distance: number
}

/** A picture that is moved and enlarged behind a frame, and always fills it. Points are counted from its middle. */
export class Crop extends Store<View> {
  readonly #fingers = new Map<number, Point>()
  #travel = 0
  #pinch: Pinch | undefined
  #lastTap: { at: number; point: Point } | undefined

  constructor(
    private frame: Size,
    private readonly picture: Size,
  ) {
    super({ zoom: 1, x: 0, y: 0, glides: false })
  }

  /** The size of the picture at zoom 1. */
  get covering(): Size {
    const { height, width } = this.picture
    const scale = Math.max(this.frame.width / width, this.frame.height / height)
    return { width: width * scale, height: height * scale }
  }

  /** The screen was turned: the frame shows the same part. */
  resize(frame: Size) {
    const ratio = frame.width / this.frame.width
    this.frame = frame
    const { x, y, zoom } = this.snapshot()
    this.#place(zoom, x * ratio, y * ratio)
  }

  down(id: number, point: Point) {
    if (this.#fingers.size === 0) this.#travel = 0
    this.#fingers.set(id, point)
    const [a, b] = this.#fingers.values()
    if (!a || !b) return
    this.#travel = Number.POSITIVE_INFINITY
    this.#pinch = {
      from: this.snapshot(),
      middle: middleOf(a, b),
      distance: Math.max(leastDistance, distance(a, b)),
    }
  }

  move(id: number, point: Point) {
    const last = this.#fingers.get(id)
    if (!last) return
    this.#fingers.set(id, point)
    const [dx, dy] = [point.x - last.x, point.y - last.y]
    const [a, b] = this.#fingers.values()
    if (this.#pinch && a && b) {
      const { from, middle, distance: before } = this.#pinch
      const now = middleOf(a, b)
      const zoom = clamp((from.zoom * distance(a, b)) / before, 1, mostZoom)
      const { x, y } = zoomAroundPoint(from.x, from.y, from.zoom, middle.x, middle.y, zoom)
      return this.#place(zoom, x + now.x - middle.x, y + now.y - middle.y)
    }
    this.#travel += Math.abs(dx) + Math.abs(dy)
    const { x, y, zoom } = this.snapshot()
    this.#place(zoom, x + dx, y + dy)
  }

  up(id: number, at: number) {
    const point = this.#fingers.get(id)
    this.#fingers.delete(id)
    this.#pinch = undefined
    if (!point || this.#fingers.size > 0 || this.#travel > tapSlop) return
    const before = this.#lastTap
    this.#lastTap = { at, point }
    if (!before || at - before.at > doubleTap.ms || distance(before.point, point) > doubleTap.reach) return
    this.#lastTap = undefined
    const { x, y, zoom: now } = this.snapshot()
    const zoom = now > doubleTap.resting ? 1 : doubleTap.zoom
    const moved = zoomAroundPoint(x, y, now, point.x, point.y, zoom)
    this.#place(zoom, moved.x, moved.y, true)
  }

  /** Nobody hears any more of the fingers on it. */
  letGo = () => {
    this.#fingers.clear()
    this.#pinch = undefined
  }

  /** Enlarges around a point, as a mouse's wheel does. */
  wheel(point: Point, factor: number) {
    const { x, y, zoom: now } = this.snapshot()
    const zoom = clamp(now * factor, 1, mostZoom)
    const moved = zoomAroundPoint(x, y, now, point.x, point.y, zoom)
    this.#place(zoom, moved.x, moved.y)
  }

  #place(zoom: number, x: number, y: number, glides = false) {
    const { height, width } = this.covering
    const { maxX, maxY, minX, minY } = panBounds(width, height, this.frame.width, this.frame.height, zoom)
    this.change({ zoom, x: clamp(x, minX, maxX), y: clamp(y, minY, maxY), glides })
  }

  /** Which part of the picture the frame shows, in the picture's own pixels. */
  cut() {
    const { x, y, zoom } = this.snapshot()
    const perPixel = this.picture.width / (this.covering.width * zoom)
    const width = this.frame.width * perPixel
    const height = this.frame.height * perPixel
    return {
      x: (this.picture.width - width) / 2 - x * perPixel,
      y: (this.picture.height - height) / 2 - y * perPixel,
      width,
      height,
    }
  }
}
