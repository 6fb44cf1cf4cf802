/*
 * Draws a strip of cells along the bottom of a picture, one cell for each bit of 8 bytes: two
 * fixed letters, the sequence as 32 bits and a checksum over those six. A set bit is white, a
 * clear one stays black.
 */
import type { Color } from '../../../core/png.ts'
import type { Pixels } from '../peer/Pixels.ts'

export const markerHeight = 24
const markerWidth = 256
const cell = 8
const cellsInRow = markerWidth / cell

const black: Color = [0, 0, 0]
const white: Color = [255, 255, 255]

/** CRC-16/CCITT-FALSE. */
function checksum(bytes: Uint8Array) {
  let crc = 0xffff
  for (const byte of bytes) {
    crc ^= byte << 8
    for (let bit = 0; bit < 8; bit++) crc = ((crc << 1) ^ (crc & 0x8000 ? 0x1021 : 0)) & 0xffff
  }
  return crc
}

/** Writes the number of a picture below it, so that whoever sees the picture finds what was told about it. */
export function drawMarker(pixels: Pixels, sequence: number) {
  const bytes = Buffer.alloc(8)
  bytes.write('QZ', 'latin1')
  bytes.writeUInt32BE(sequence, 2)
  bytes.writeUInt16BE(checksum(bytes.subarray(0, 6)), 6)
  const top = pixels.height - markerHeight
  pixels.fill(black, { x: 0, y: top, width: pixels.width, height: markerHeight })
  for (let bit = 0; bit < 64; bit++) {
    if (!(bytes[bit >> 3]! & (0x80 >> (bit & 7)))) continue
    const x = (bit % cellsInRow) * cell
    // Two rows of 8 pixels leave 4 black ones above and below in the strip of 24. Bit 37 is column
    // 5 of the second row, so x is 40 and y is top + 12.
    const y = top + 4 + Math.floor(bit / cellsInRow) * cell
    pixels.fill(white, { x, y, width: cell, height: cell })
  }
}
