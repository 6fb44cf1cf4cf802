/*
 * Tells how many pixels a PNG data URL holds by reading its header and walking its chunks, without
 * decoding the picture. One that is too long, too large, animated, broken or without an end counts
 * as 0.
 */
import { viewOf } from '../archive/zipDirectory.ts'

const longestSource = 64_000
const longestSide = 1024
const signature = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]

/** How many pixels a PNG picture that stands in its own address has; 0 for everything else, moving pictures too. */
export function pngDataUrlPixels(source: string): number {
  if (source.length > longestSource) return 0
  const [, data] = /^data:image\/png;base64,([a-z\d+/]+={0,2})$/i.exec(source) ?? []
  if (!data) return 0
  try {
    return pixelsOf(Uint8Array.from(atob(data), (character) => character.charCodeAt(0)))
  } catch {
    return 0
  }
}

function pixelsOf(bytes: Uint8Array) {
  const view = viewOf(bytes)
  const typeAt = (start: number) => String.fromCharCode(...bytes.subarray(start + 4, start + 8))
  if (signature.some((byte, index) => bytes[index] !== byte) || typeAt(8) !== 'IHDR') return 0
  const [width, height] = [view.getUint32(16), view.getUint32(20)]
  if (width > longestSide || height > longestSide) return 0
  // A chunk is its length, type, data and checksum, 4 + 4 + n + 4 bytes, so the next one begins n
  // + 12 further on.
  for (let at = 8; at + 12 <= bytes.length; at += view.getUint32(at) + 12) {
    const type = typeAt(at)
    if (type === 'acTL') return 0
    if (type === 'IEND') return width * height
  }
  return 0
}
