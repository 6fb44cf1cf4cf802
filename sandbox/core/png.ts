/*
 * Encodes a picture as PNG bytes: `png` asks for the colour of each pixel, packs the rows and has
 * `chunk` wrap header, transparency and compressed pixels, in the order that the format demands.
 */
import { crc32, deflateSync } from 'node:zlib'

export type Color = readonly [red: number, green: number, blue: number]

/**
 * A picture, painted by what each point looks like. Both coordinates run from 0 to 1. What has the colour `clear` is
 * see-through.
 */
export function png(width: number, height: number, colorAt: (x: number, y: number) => Color, clear?: Color) {
  const rows = Buffer.alloc(height * (1 + width * 3))
  let at = 0
  for (let y = 0; y < height; y++) {
    // Each row starts with a filter byte, left at 0 for no filter.
    at++
    for (let x = 0; x < width; x++) {
      const color = colorAt(x / width, y / height)
      // A Buffer drops the fraction, so 127.9 is stored as 127.
      rows[at++] = color[0]
      rows[at++] = color[1]
      rows[at++] = color[2]
    }
  }
  const size = Buffer.alloc(13)
  size.writeUInt32BE(width, 0)
  size.writeUInt32BE(height, 4)
  // Eight bits a channel, plain RGB; the three bytes after these stay 0.
  size.set([8, 2], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  const transparency = clear ? [chunk('tRNS', Buffer.from(clear.flatMap((part) => [0, part])))] : []
  return Buffer.concat([
    signature,
    chunk('IHDR', size),
    ...transparency,
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND'),
  ])
}

function chunk(type: string, data = Buffer.alloc(0)) {
  const body = Buffer.concat([Buffer.from(type), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length, 0)
  // The checksum covers type and data, but not the length.
  frame.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)])
}
