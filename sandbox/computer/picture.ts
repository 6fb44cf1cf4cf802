import { type Color, png } from '../core/png.ts'

const drawn = new Map<string, Buffer>()

/** Soft hills under an evening sky. Whoever starts has many of the same size. */
export function picture(width: number, height: number) {
  const size = `${width}x${height}`
  const known = drawn.get(size) ?? png(width, height, colorAt)
  drawn.set(size, known)
  return known
}

function colorAt(x: number, y: number): Color {
  const hills = [0.55, 0.68, 0.82].filter((base, i) => y > base + Math.sin(x * (5 + i * 3) + i * 2) * 0.07)
  if (hills.length === 0) return [250 - y * 90, 190 - y * 60, 150 + y * 70]
  return [90 - hills.length * 22, 120 - hills.length * 20, 140 - hills.length * 24]
}
