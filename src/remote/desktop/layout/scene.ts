import { clamp } from '#shared/clamp.ts'
export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Rect extends Size {
  left: number
  top: number
}

/** How far the scene is drawn turned, clockwise. */
export type Rotation = 0 | 90

/** Where a point of the window lies within the scene. */
export const scenePoint = ({ x, y }: Point, scene: Rect, rotation: Rotation): Point =>
  rotation === 90
    ? { x: y - scene.top, y: scene.left + scene.width - x }
    : { x: x - scene.left, y: y - scene.top }

export const sceneRect = ({ left, top, width, height }: Rect, scene: Rect, rotation: Rotation): Rect =>
  rotation === 90
    ? {
        left: top - scene.top,
        top: scene.left + scene.width - left - width,
        width: height,
        height: width,
      }
    : { left: left - scene.left, top: top - scene.top, width, height }

/** A movement in the window as the scene sees it. */
export const sceneDelta = ({ x, y }: Point, rotation: Rotation): Point =>
  rotation === 90 ? { x: y, y: -x } : { x, y }

/** Where a point lies on what is drawn in the rectangle, in parts of its width and height. */
export const unitPoint = ({ x, y }: Point, { left, top, width, height }: Rect): Point => ({
  x: clamp((x - left) / Math.max(1, width), 0, 1),
  y: clamp((y - top) / Math.max(1, height), 0, 1),
})

/** Enlarges the picture about its centre, then moves it. The computer never hears of it. */
export interface ViewTransform extends Point {
  scale: number
}

export const unmoved: ViewTransform = { scale: 1, x: 0, y: 0 }
