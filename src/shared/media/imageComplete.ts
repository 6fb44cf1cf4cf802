const heifBrands = ['heic', 'heix', 'hevc', 'hevx', 'heim', 'heis', 'mif1', 'msf1', 'avif', 'avis']

const ascii = (bytes: Uint8Array, from: number, to: number) =>
  String.fromCharCode(...bytes.subarray(from, to))

const pngEnd = [0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82]
const jpegEnd = [0xff, 0xd9]

/** Some programs write more behind a picture's end. */
function hasEnd(bytes: Uint8Array, ending: readonly number[], start = 0) {
  for (let at = bytes.length - ending.length; at >= start; at--)
    if (ending.every((byte, index) => bytes[at + index] === byte)) return true
  return false
}

/** Whether these are the first bytes of a picture as many phones take it, and few programs read it. */
export const isHeif = (bytes: Uint8Array) =>
  bytes.length >= 12 && ascii(bytes, 4, 8) === 'ftyp' && heifBrands.includes(ascii(bytes, 8, 12))

/** Whether a picture came to its end; undefined where its format doesn't tell. */
export function isImageComplete(bytes: Uint8Array, name = ''): boolean | undefined {
  if (bytes.length === 0) return false
  if (isHeif(bytes)) return undefined
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return isJpegComplete(bytes)
  if (/\.jpe?g$/i.test(name)) return bytes.length >= 2 ? undefined : false
  if (bytes[0] === 0x89 && ascii(bytes, 1, 4) === 'PNG') return hasEnd(bytes, pngEnd)
  if (ascii(bytes, 0, 3) === 'GIF') return bytes.at(-1) === 0x3b || hasGifEnd(bytes)
  if (ascii(bytes, 0, 4) !== 'RIFF') return undefined
  if (bytes.length < 12) return false
  const size = new DataView(bytes.buffer, bytes.byteOffset).getUint32(4, true)
  return bytes.length >= size + 8
}

/** The byte that ends a GIF may be anywhere else in it, so its blocks lead there. */
function hasGifEnd(bytes: Uint8Array) {
  const colours = (flags = 0) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  let at = 13 + colours(bytes[10])
  while (bytes[at] === 0x21 || bytes[at] === 0x2c) {
    at += bytes[at] === 0x21 ? 2 : 11 + colours(bytes[at + 9])
    while (bytes[at]) at += bytes[at]! + 1
    at++
  }
  return bytes[at] === 0x3b
}

function isJpegComplete(bytes: Uint8Array) {
  const start = pictureStart(bytes)
  return typeof start === 'number' ? hasEnd(bytes, jpegEnd, start) : start
}

/** Where the picture itself begins, behind the segments that describe it. */
function pictureStart(bytes: Uint8Array): number | false | undefined {
  let at = 2
  while (at + 1 < bytes.length) {
    if (bytes[at] !== 0xff) return undefined
    const marker = bytes[at + 1]!
    if (marker === 0xd9) return at
    if (marker === 0xff) at += 1
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)) at += 2
    else {
      if (at + 3 >= bytes.length) return false
      const length = (bytes[at + 2]! << 8) | bytes[at + 3]!
      if (length < 2) return false
      at += 2 + length
      if (marker === 0xda) return at
    }
  }
  return false
}
