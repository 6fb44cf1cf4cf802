import { maxViewerZoom, type Size } from '../gestures/zoom.ts'

/** Whether a picture is so much longer than the screen that it is read by scrolling. */
export const isLongImage = (width: number, height: number, screenWidth: number, screenHeight: number) =>
  Math.min(width, height, screenWidth, screenHeight) > 0 &&
  height / width >= 2.5 &&
  height / width >= (1.5 * screenHeight) / screenWidth

/** A long picture as wide as the stage; a mere strip isn't blown up further than fingers could enlarge it. */
export function longImageSize({ width, height }: Size, stage: Size): Size {
  const shown = Math.min(stage.width, width * maxViewerZoom)
  return { width: shown, height: (shown * height) / width }
}

/** A whole picture as large as the stage allows; the thinnest one can still be seen. */
export function fittedSize({ width, height }: Size, stage: Size): Size {
  const scale = Math.min(stage.width / width, stage.height / height)
  return { width: Math.max(1, width * scale), height: Math.max(1, height * scale) }
}
