import type { ScreenOrientationName } from '#platform/plugins/miniAppScreen.ts'
import { isNumberBetween } from '#shared/records.ts'
import type { MiniAppLayout } from '../records/listing.ts'

export interface Size {
  width: number
  height: number
}

const isSide = (side: number) => isNumberBetween(side, 240, 2048)

/** The page as large as its author has drawn it; nothing when the relay tells none that can be. */
export function miniAppCanvasSize(
  canvas: MiniAppLayout['canvas'],
  orientation: ScreenOrientationName,
): Size | undefined {
  const { shortSide = 0, longSide = 0 } = canvas ?? {}
  if (!isSide(shortSide) || !isSide(longSide) || shortSide > longSide) return undefined
  return orientation === 'landscape'
    ? { width: longSide, height: shortSide }
    : { width: shortSide, height: longSide }
}

/** As high as the bars that a phone or its browser lets come and go. */
export const phoneBarHeight = 60

export interface Stage extends Size {
  /** The most that there has been at this width. */
  tallest: number
}

/**
 * The stage after it was measured anew. A bar that comes doesn't move everything in the app, it covers its edge for a
 * while; whatever takes more, be it by and by, such as the keyboard or a smaller window, does count.
 */
export function measuredStage(last: Stage | undefined, measured: Size, barHeight: number): Stage {
  const [width, height] = [Math.max(1, measured.width), Math.max(1, measured.height)]
  const isSameWidth = last && Math.abs(last.width - width) <= 2
  const tallest = Math.max(height, isSameWidth ? last.tallest : 0)
  return { width, height: tallest - height <= barHeight ? tallest : height, tallest }
}

/**
 * As wide as it was drawn and as high as the stage's shape wants it, so that nothing stays empty beside it. An upright
 * page in a wide window keeps its own shape, for a slice of it would fill that. A keyboard makes no wide window.
 */
export function fitCanvasToStage(canvas: Size, { width, height, tallest }: Stage): Size {
  if (canvas.height > canvas.width && width > tallest) return canvas
  return { width: canvas.width, height: Math.round((canvas.width * height) / width) }
}

/** How the page is drawn to fill the stage, or to stand whole in its middle. */
export function placeOnStage(fitted: Size, stage: Size) {
  const scale = Math.min(stage.width / fitted.width, stage.height / fitted.height)
  const [left, top] = [stage.width - fitted.width * scale, stage.height - fitted.height * scale]
  return { scale, translate: `${Math.round(left / 2)}px ${Math.round(top / 2)}px` }
}
