import type { Size } from '#media/viewer/gestures/zoom.ts'
import { NaturalSizes } from '#media/viewer/longImages/naturalSizes.ts'

/** The room for a picture that stands alone. */
export const singleImageBox: Size = { width: 200, height: 240 }
const leastSide = 80

/** By file id: a picture that was shown before takes its room at once. */
export const momentImageSizes = new NaturalSizes()

/** As large as the room allows, never larger than the picture is, and never too small to be tapped. */
export function fitImageBox({ height, width }: Size, box: Size): Size {
  if (!(width > 0 && height > 0)) return box
  const scale = Math.min(box.width / width, box.height / height, 1)
  const side = (length: number) => Math.max(leastSide, Math.round(length * scale))
  return { width: side(width), height: side(height) }
}
