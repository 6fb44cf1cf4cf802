import { clamp } from '#shared/clamp.ts'
import type { FingerPair } from '../../FingerPair.ts'
import type { Rect, ViewTransform } from '../layout/scene.ts'

/** The part of the scene in which the picture lies, and the picture's size before any zoom. */
export interface Viewport extends Rect {
  contentWidth: number
  contentHeight: number
}

const mostScale = 4

/**
 * How the picture lies under two fingers that landed on it as it was before: what was between them stays there, as far
 * as its edges allow.
 */
export function pinchedView(before: ViewTransform, pair: FingerPair, stage: Viewport): ViewTransform {
  const { start, centre, growth } = pair
  const scale = clamp(before.scale * growth, 1, mostScale)
  const grown = scale / before.scale
  const pan = (old: number, from: number, to: number, edge: number, size: number, content: number) => {
    const farthest = Math.max(0, (content * scale - size) / 2)
    const offCentre = from - edge - size / 2
    return clamp(old * grown + offCentre * (1 - grown) + to - from, -farthest, farthest)
  }
  return {
    scale,
    x: pan(before.x, start.x, centre.x, stage.left, stage.width, stage.contentWidth),
    y: pan(before.y, start.y, centre.y, stage.top, stage.height, stage.contentHeight),
  }
}
