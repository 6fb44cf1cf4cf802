import type { SketchSize } from '../document/sketchDocument.ts'

interface Box extends SketchSize {
  x: number
  y: number
}

const share = (part: number, whole: number) => `${(100 * part) / whole}%`

/** The style of something that lies on the paper, whatever its size on the screen. */
export const placeOn = (paper: SketchSize, { x, y, width, height }: Box) => ({
  left: share(x, paper.width),
  top: share(y, paper.height),
  width: share(width, paper.width),
  height: share(height, paper.height),
})
