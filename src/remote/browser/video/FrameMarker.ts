/** The strip below each picture of a live video that carries the picture's number. */
const strip = { width: 256, height: 24 }
const cell = 8
const cellsInRow = strip.width / cell
const firstRow = 4
const bits = 64
const magic = [0x51, 0x5a]
const mostSequence = 0xffff_ffff

/** Of a cell's four middle points: how different their colours may be, and what is white or black. */
const limits = { alpha: 240, colour: 48, white: 175, black: 80 }

/** CRC-16/CCITT-FALSE. */
function checksum(bytes: Uint8Array) {
  let crc = 0xffff
  for (const byte of bytes) {
    crc ^= byte << 8
    for (let bit = 0; bit < 8; bit++) crc = ((crc << 1) ^ (crc & 0x8000 ? 0x1021 : 0)) & 0xffff
  }
  return crc
}

const placeOf = (bit: number) => ({
  left: (bit % cellsInRow) * cell,
  top: firstRow + Math.floor(bit / cellsInRow) * cell,
})

/** The strip as red, green, blue and alpha of each of its points. */
function encode(sequence: number) {
  if (!Number.isInteger(sequence) || sequence < 0 || sequence > mostSequence)
    throw new Error('Invalid browser video sequence')
  const bytes = new Uint8Array(bits / 8)
  const view = new DataView(bytes.buffer)
  bytes.set(magic)
  view.setUint32(2, sequence)
  view.setUint16(6, checksum(bytes.subarray(0, 6)))
  const points = new Uint32Array(strip.width * strip.height).fill(0xff00_0000)
  for (let bit = 0; bit < bits; bit++) {
    if (!(bytes[bit >> 3]! & (0x80 >> (bit & 7)))) continue
    const { left, top } = placeOf(bit)
    for (let row = top; row < top + cell; row++) {
      const from = row * strip.width + left
      points.fill(0xffff_ffff, from, from + cell)
    }
  }
  return new Uint8ClampedArray(points.buffer)
}

/** The number in the strip at the lower left of a picture; undefined when it can't be read without a doubt. */
function decode(pixels: ArrayLike<number>, width: number, height: number, stride = width * 4) {
  if (!Number.isInteger(width) || !Number.isInteger(height) || !Number.isInteger(stride)) return undefined
  if (width < strip.width || height < strip.height || stride < width * 4) return undefined
  if (pixels.length < (height - 1) * stride + width * 4) return undefined
  const bytes = new Uint8Array(bits / 8)
  for (let bit = 0; bit < bits; bit++) {
    const { left, top } = placeOf(bit)
    const isWhite = readCell(pixels, (height - strip.height + top) * stride + left * 4, stride)
    if (isWhite === undefined) return undefined
    if (isWhite) bytes[bit >> 3]! |= 0x80 >> (bit & 7)
  }
  const view = new DataView(bytes.buffer)
  const isWhole =
    magic.every((byte, at) => bytes[at] === byte) && view.getUint16(6) === checksum(bytes.subarray(0, 6))
  return isWhole ? view.getUint32(2) : undefined
}

/** Whether a cell is white, by its middle; undefined for grey and colours. */
function readCell(pixels: ArrayLike<number>, start: number, stride: number) {
  let sum = 0
  for (const down of [3, 4]) {
    for (const right of [3, 4]) {
      const at = start + down * stride + right * 4
      const red = pixels[at]!
      const green = pixels[at + 1]!
      const blue = pixels[at + 2]!
      const spread = Math.max(red, green, blue) - Math.min(red, green, blue)
      if (pixels[at + 3]! < limits.alpha || spread > limits.colour) return undefined
      sum += (red + green + blue) / 3
    }
  }
  const mean = sum / 4
  if (mean > limits.white) return true
  return mean <= limits.black ? false : undefined
}

export const FrameMarker = { encode, decode }
