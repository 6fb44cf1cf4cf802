const text = (bytes: Uint8Array, from: number, to: number) => String.fromCharCode(...bytes.subarray(from, to))

/** Pictures that some browsers draw and no phone sends; how large they are isn't worth reading. */
const rare = ['II*\0', 'MM\0*', '\xff\n', '\0\0\0\fJXL', '\0\0\0\fjP', '\0\0\x01\0', '\0\0\x02\0', '%PDF']

const firstBytes = 65_536
/** More would take gigabytes to draw, however small the file is. */
export const mostPixels = 50_000_000
const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer())

export const isHugePicture = (bytes: Uint8Array) => (pixelCount(bytes) ?? 0) > mostPixels

/** Whether a file is a huge picture; as a rule its first bytes tell. */
export async function isHugePictureFile(file: Blob) {
  const start = await bytesOf(file.slice(0, firstBytes))
  return isHugePicture(pixelCount(start) === undefined ? await bytesOf(file) : start)
}

/** How many pixels a picture has, by its first bytes; nothing while these don't tell. */
export function pixelCount(bytes: Uint8Array): number | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const start = text(bytes, 0, 16)
  if (rare.some((sign) => start.startsWith(sign))) return Number.POSITIVE_INFINITY
  try {
    if (start.startsWith('\x89PNG')) return view.getUint32(16) * view.getUint32(20)
    if (start.startsWith('\xff\xd8')) return pixelsOfJpeg(view)
    if (start.startsWith('GIF8')) return pixelsOfGif(view)
    if (start.startsWith('BM')) return pixelsOfBitmap(view)
    if (start.startsWith('RIFF')) return pixelsOfWebp(view, start.slice(12))
    if (start.slice(4, 8) === 'ftyp') return pixelsOfHeif(view, bytes)
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
  }
  return undefined
}

function pixelsOfJpeg(view: DataView) {
  let at = 2
  for (;;) {
    const marker = view.getUint8(at + 1)
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return view.getUint16(at + 5) * view.getUint16(at + 7)
    if (marker === 0xff) at += 1
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)) at += 2
    else at += 2 + view.getUint16(at + 2)
  }
}

/** The first frame may be larger than the picture says: then browsers let it grow. */
function pixelsOfGif(view: DataView) {
  const screen = view.getUint16(6, true) * view.getUint16(8, true)
  const flags = view.getUint8(10)
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  while (view.getUint8(at) === 0x21) {
    at += 2
    while (view.getUint8(at) > 0) at += 1 + view.getUint8(at)
    at += 1
  }
  if (view.getUint8(at) !== 0x2c) return screen
  const [left, top, width, height] = [1, 3, 5, 7].map((place) => view.getUint16(at + place, true))
  return Math.max(screen, (left! + width!) * (top! + height!))
}

const pixelsOfBitmap = (view: DataView) =>
  view.getUint32(14, true) === 12
    ? view.getUint16(18, true) * view.getUint16(20, true)
    : Math.abs(view.getInt32(18, true) * view.getInt32(22, true))

function pixelsOfWebp(view: DataView, kind: string) {
  if (kind === 'VP8X') {
    const side = (at: number) => (view.getUint32(at, true) & 0xffffff) + 1
    return side(24) * side(27)
  }
  if (kind === 'VP8L') {
    const sides = view.getUint32(21, true)
    return ((sides & 0x3fff) + 1) * (((sides >> 14) & 0x3fff) + 1)
  }
  return (view.getUint16(26, true) & 0x3fff) * (view.getUint16(28, true) & 0x3fff)
}

/** The picture may be put together from others, which tell their sizes too. */
function pixelsOfHeif(view: DataView, bytes: Uint8Array) {
  let most: number | undefined
  for (let at = bytes.indexOf(0x69); at >= 0; at = bytes.indexOf(0x69, at + 1)) {
    if (text(bytes, at, at + 4) !== 'ispe') continue
    most = Math.max(most ?? 0, view.getUint32(at + 8) * view.getUint32(at + 12))
  }
  return most
}
