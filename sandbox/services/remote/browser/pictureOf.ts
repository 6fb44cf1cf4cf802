import { png } from '../../../core/png.ts'
import type { Pixels } from '../peer/Pixels.ts'

/** Pixels as an address that a page can show. */
export function pictureOf({ width, height, data }: Pixels) {
  const picture = png(width, height, (x, y) => {
    const at = (Math.round(y * height) * width + Math.round(x * width)) * 4
    return [data[at]!, data[at + 1]!, data[at + 2]!]
  })
  return `data:image/png;base64,${picture.toString('base64')}`
}
