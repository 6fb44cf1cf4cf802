import { crc32, deflateSync } from 'node:zlib'

/** A PNG of soft hills under an evening sky. */
export function picture(width: number, height: number) {
  const rows = Buffer.alloc(height * (1 + width * 3))
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) rows.set(colorAt(x / width, y / height), y * (1 + width * 3) + 1 + x * 3)
  const size = Buffer.alloc(13)
  size.writeUInt32BE(width, 0)
  size.writeUInt32BE(height, 4)
  size.set([8, 2], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  return Buffer.concat([signature, chunk('IHDR', size), chunk('IDAT', deflateSync(rows)), chunk('IEND')])
}

function colorAt(x: number, y: number) {
  const hills = [0.55, 0.68, 0.82].filter((base, i) => y > base + Math.sin(x * (5 + i * 3) + i * 2) * 0.07)
  if (hills.length === 0) return [250 - y * 90, 190 - y * 60, 150 + y * 70]
  return [90 - hills.length * 22, 120 - hills.length * 20, 140 - hills.length * 24]
}

function chunk(type: string, data = Buffer.alloc(0)) {
  const body = Buffer.concat([Buffer.from(type), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length, 0)
  frame.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)])
}
