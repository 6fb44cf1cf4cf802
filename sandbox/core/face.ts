/*
 * Paints a small portrait in flat colours and hands it to `png` for encoding. A shape is a test
 * that says whether a point lies inside it, built from ovals and plain bounds. `colorAt` asks
 * these tests from front to back, and `portrait` averages nine of its answers for a pixel.
 * Coordinates run from 0 to 1, with y growing downwards.
 */
import { type Color, png } from './png.ts'

export interface Face {
  ground: Color
  skin: Color
  hair: Color
  shirt: Color
  cut: 'short' | 'long' | 'bun' | 'curly'
  glasses?: boolean
}

const size = 160
/** Each pixel is looked at in so many places both ways, which makes edges soft. */
const samples = 3
const ink: Color = [52, 40, 38]

/** A small portrait. */
export const portrait = (face: Face) =>
  png(size, size, (x, y) => {
    let [red, green, blue] = [0, 0, 0]
    for (let i = 0; i < samples ** 2; i++) {
      // Walks a grid of three by three points within the pixel: i = 5 gives right 2 and down 1.
      const [right, down] = [i % samples, Math.floor(i / samples)]
      const color = colorAt(face, x + right / samples / size, y + down / samples / size)
      red += color[0] / samples ** 2
      green += color[1] / samples ** 2
      blue += color[2] / samples ** 2
    }
    return [red, green, blue]
  })

type Shape = (x: number, y: number) => boolean

const oval =
  (centerX: number, centerY: number, radiusX: number, radiusY = radiusX): Shape =>
  (x, y) =>
    ((x - centerX) / radiusX) ** 2 + ((y - centerY) / radiusY) ** 2 < 1

const both = (draw: (side: 1 | -1) => Shape): Shape => {
  const [left, right] = [draw(-1), draw(1)]
  return (x, y) => left(x, y) || right(x, y)
}

const head = oval(0.5, 0.47, 0.185, 0.215)
const neck: Shape = (x, y) => Math.abs(x - 0.5) < 0.075 && y > 0.6 && y < 0.8
const ears = both((side) => oval(0.5 + side * 0.185, 0.49, 0.032, 0.045))
const shoulders = oval(0.5, 1.06, 0.37, 0.32)
const collar = oval(0.5, 0.745, 0.075, 0.06)
const eyes = both((side) => oval(0.5 + side * 0.075, 0.475, 0.017, 0.022))
const smile = oval(0.5, 0.555, 0.06, 0.045)
const lip = oval(0.5, 0.54, 0.065, 0.045)
/**
 * The lip is a slightly wider oval set 0.015 higher, so only the lower edge of the smile is left:
 * at x = 0.5, y from 0.585 to 0.6.
 */
const mouth: Shape = (x, y) => smile(x, y) && !lip(x, y)
const rims = both((side) => {
  const [outer, inner] = [0.062, 0.052].map((radius) => oval(0.5 + side * 0.075, 0.478, radius))
  return (x, y) => outer!(x, y) && !inner!(x, y)
})
const bridge: Shape = (x, y) => Math.abs(x - 0.5) < 0.018 && Math.abs(y - 0.47) < 0.005

const crown = oval(0.5, 0.42, 0.215, 0.225)
const forehead = oval(0.53, 0.5, 0.19, 0.16)
const fringe: Shape = (x, y) => crown(x, y) && y < 0.46 && !forehead(x, y)

const curls = Array.from({ length: 9 }, (_, i) => {
  // The angles run from 0.95π to 2.05π. A negative sine is up, so i = 4, at 1.5π, sits on top at
  // (0.5, 0.23).
  const angle = Math.PI * (0.95 + (i * 1.1) / 8)
  return oval(0.5 + Math.cos(angle) * 0.185, 0.42 + Math.sin(angle) * 0.19, 0.075)
})

/** What hangs behind the head, and what lies over it. */
const cuts: Record<Face['cut'], { behind?: Shape; over: Shape }> = {
  short: { over: fringe },
  long: {
    behind: (x, y) => crown(x, y) || (Math.abs(x - 0.5) < 0.225 && y > 0.4 && y < 0.74),
    over: fringe,
  },
  bun: { behind: oval(0.5, 0.19, 0.085), over: fringe },
  curly: { behind: (x, y) => curls.some((curl) => curl(x, y)), over: fringe },
}

function colorAt({ ground, skin, hair, shirt, cut, glasses }: Face, x: number, y: number): Color {
  const { behind, over } = cuts[cut]
  // The first shape that holds the point wins, so this order decides what covers what. The collar
  // is cut out of the shirt to let the neck show: (0.5, 0.76) lies in both and falls through to
  // the darker skin.
  if (glasses && (rims(x, y) || bridge(x, y))) return ink
  if (over(x, y)) return hair
  if (eyes(x, y) || mouth(x, y)) return ink
  if (head(x, y)) return skin
  if (shoulders(x, y) && !collar(x, y)) return shirt
  if (neck(x, y) || ears(x, y)) return [skin[0] * 0.88, skin[1] * 0.88, skin[2] * 0.88]
  if (behind?.(x, y)) return hair
  return ground
}
