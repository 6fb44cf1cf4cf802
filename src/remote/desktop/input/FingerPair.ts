import { clamp } from '#shared/clamp.ts'
import { distance, type Point, type Rect, type ViewTransform } from '../layout/scene.ts'

/** The part of the scene in which the picture lies, and the picture's size before any zoom. */
export interface Viewport extends Rect {
  contentWidth: number
  contentHeight: number
}

/** A finger that moved less than this rests. */
export const slopPx = 7
const mostScale = 4
const farthestWheel = 4000

export const clampWheel = (turn: number) => clamp(turn, -farthestWheel, farthestWheel)

/** Two fingers that came down together. They either zoom the picture or scroll on the computer, and stay with that. */
export class FingerPair {
  mode: 'pending' | 'pinch' | 'scroll' = 'pending'
  readonly centre: Point
  readonly #apart: number
  #lastCentre: Point

  constructor(
    a: Point,
    b: Point,
    /** How the picture lay when they landed. */
    private readonly transform: ViewTransform,
  ) {
    this.centre = this.#lastCentre = middle(a, b)
    this.#apart = apart(a, b)
  }

  /** Whether they have moved too far to be a tap. */
  movedBy(a: Point, b: Point) {
    const spread = Math.abs(apart(a, b) - this.#apart)
    const travel = distance(middle(a, b), this.centre)
    if (spread >= Math.max(12, this.#apart * 0.08) && spread >= travel * 0.75) this.mode = 'pinch'
    else if (travel >= slopPx && travel >= spread * 1.5) this.mode = 'scroll'
    return spread >= slopPx || travel >= slopPx
  }

  /** How far they scrolled since they were last asked. */
  scrolled(a: Point, b: Point): Point {
    const centre = middle(a, b)
    const { x, y } = this.#lastCentre
    this.#lastCentre = centre
    return { x: clampWheel(x - centre.x), y: clampWheel(y - centre.y) }
  }

  /** How the picture lies under them now: what was between them stays there, as far as its edges allow. */
  pinched(a: Point, b: Point, stage: Viewport): ViewTransform {
    const { transform, centre } = this
    const now = middle(a, b)
    const scale = clamp((transform.scale * apart(a, b)) / this.#apart, 1, mostScale)
    const grown = scale / transform.scale
    const pan = (old: number, from: number, to: number, start: number, size: number, content: number) => {
      const edge = Math.max(0, (content * scale - size) / 2)
      const offCentre = from - start - size / 2
      return clamp(old * grown + offCentre * (1 - grown) + to - from, -edge, edge)
    }
    return {
      scale,
      x: pan(transform.x, centre.x, now.x, stage.left, stage.width, stage.contentWidth),
      y: pan(transform.y, centre.y, now.y, stage.top, stage.height, stage.contentHeight),
    }
  }
}

const apart = (a: Point, b: Point) => Math.max(1, distance(a, b))
const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })
