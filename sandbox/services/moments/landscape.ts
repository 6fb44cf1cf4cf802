/*
 * Paints a small landscape from a number alone and keeps the finished PNG, so that the same number
 * gives the same buffer again. Sky, hill colour, size, sun and ridges all follow from the number.
 * Each pixel is decided from front to back: near hill, far hill, sun, then sky.
 */
import { type Color, png } from '../../core/png.ts'

const skies: readonly [top: Color, horizon: Color][] = [
  [
    [112, 168, 214],
    [240, 222, 196],
  ],
  [
    [92, 104, 158],
    [244, 176, 140],
  ],
  [
    [152, 204, 222],
    [236, 242, 232],
  ],
  [
    [44, 52, 92],
    [122, 116, 168],
  ],
]
const hills: readonly Color[] = [
  [110, 146, 120],
  [96, 116, 160],
  [156, 122, 96],
]

const mix = (a: Color, b: Color, share: number) =>
  a.map((part, channel) => part + (b[channel]! - part) * share) as unknown as Color

const painted = new Map<number, Buffer>()

/** A view over hills; each number has one of its own. */
export function landscape(number: number): Buffer {
  const known = painted.get(number)
  if (known) return known
  const [top, horizon] = skies[number % skies.length]!
  const hill = hills[number % hills.length]!
  const [width, height] = number % 2 ? [160, 200] : [240, 160]
  const sunAt = 0.2 + ((number * 0.37) % 0.6)
  const picture = png(width, height, (x, y) => {
    // y grows downwards, so whatever lies below a ridge has the greater y.
    const near = 0.72 + 0.1 * Math.sin(x * 5 + number)
    const far = 0.55 + 0.12 * Math.sin(x * 7 + number * 2)
    if (y > near) return mix(hill, [20, 40, 40], 0.35)
    if (y > far) return mix(hill, horizon, 0.35)
    // Measured in pixels, not in shares of the picture, so that the sun is round although width
    // and height differ.
    const isSun = ((x - sunAt) * width) ** 2 + ((y - 0.32) * height) ** 2 < (height * 0.09) ** 2
    return isSun ? [255, 244, 214] : mix(top, horizon, y / far)
  })
  painted.set(number, picture)
  return picture
}
