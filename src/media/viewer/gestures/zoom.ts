import { clamp } from '#shared/clamp.ts'

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

/** How a picture stands: moved from the middle of the stage by x and y, then made larger. */
export interface ViewerTransform extends Point {
  scale: number
}

export const atRest: ViewerTransform = { scale: 1, x: 0, y: 0 }

export const minViewerZoom = 1
export const maxViewerZoom = 6

interface PanBounds {
  minX: number
  maxX: number
  minY: number
  maxY: number
}

/** How far a picture can be moved before one of its edges comes inside the view. */
export function panBounds(
  contentW: number,
  contentH: number,
  viewW: number,
  viewH: number,
  scale: number,
): PanBounds {
  const maxX = Math.max(0, (contentW * scale - viewW) / 2)
  const maxY = Math.max(0, (contentH * scale - viewH) / 2)
  return { minX: 0 - maxX, maxX, minY: 0 - maxY, maxY }
}

/** How far something gives way that is pulled `d` beyond its edge. */
const rubberBandOffset = (d: number, size: number, k = 0.55) =>
  d > 0 && size > 0 ? (1 - 1 / ((d * k) / size + 1)) * size : 0

export function rubberBand(v: number, min: number, max: number, size: number) {
  if (v < min) return min - rubberBandOffset(min - v, size)
  return v > max ? max + rubberBandOffset(v - max, size) : v
}

/** How far the finger has pulled something that stands at `v`: the way back from `rubberBand`. */
export function pullAt(v: number, min: number, max: number, size: number) {
  const pull = (given: number) => (size * (1 / (1 - Math.min(given / size, 0.99)) - 1)) / 0.55
  if (v < min) return min - pull(min - v)
  return v > max ? max + pull(v - max) : v
}

/** How far a picture may fly past its edge before it turns back. */
const overshoot = 24

/** One frame of a picture that was let go in motion; outside its bounds it eases back. */
export function flingStep(pos: number, v: number, dt: number, min: number, max: number) {
  const bound = clamp(pos, min, max)
  if (pos !== bound) {
    const next = pos + (bound - pos) * (1 - 0.75 ** (dt / 16))
    const done = Math.abs(bound - next) < 0.5
    return { pos: done ? bound : next, v: 0, done }
  }
  const next = pos + v * dt
  if (next < min || next > max)
    return { pos: clamp(next, min - overshoot, max + overshoot), v: 0, done: false }
  const slower = v * 0.95 ** (dt / 16)
  const done = Math.abs(slower) < 0.02
  return { pos: next, v: done ? 0 : slower, done }
}

/** Where a picture has to stand at another size for the point (fx, fy) to stay under the fingers. */
export const zoomAroundPoint = (
  x: number,
  y: number,
  scale: number,
  fx: number,
  fy: number,
  newScale: number,
): Point => ({ x: fx - ((fx - x) / scale) * newScale, y: fy - ((fy - y) / scale) * newScale })
