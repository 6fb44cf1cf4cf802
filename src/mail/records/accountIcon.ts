/*
 * Turns an unknown value into an account icon, which is either a known provider id or a PNG inside
 * a data URL. For a PNG the value passes three stages in order: the URL prefix, the base64 text
 * and a walk over the chunks of the image. What fails a stage comes back as undefined, and the
 * caller decides whether that is an error.
 */
import { hasOnlyKeys, isRecord } from '#shared/records.ts'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'

export const mailIconProviderIds = [
  'gmail',
  'outlook',
  '163',
  'qq',
  '126',
  '189',
  '139',
  'sina',
  'aliyun',
  'icloud',
  'yahoo',
  'custom',
] as const

export type MailAccountIcon =
  | { kind: 'provider'; id: (typeof mailIconProviderIds)[number] }
  /** A PNG of 96 × 96 pixels. */
  | { kind: 'custom'; dataUrl: string }

const maxBytes = 65_536
const size = 96
const dataUrlStart = 'data:image/png;base64,'
const signature = [137, 80, 78, 71, 13, 10, 26, 10]

export function parseMailAccountIcon(value: unknown): MailAccountIcon | undefined {
  if (!isRecord(value)) return undefined
  if (value.kind === 'provider' && hasOnlyKeys(value, ['kind', 'id'])) {
    const id = mailIconProviderIds.find((known) => known === value.id)
    return id && { kind: 'provider', id }
  }
  const { kind, dataUrl } = value
  if (kind !== 'custom' || typeof dataUrl !== 'string' || !hasOnlyKeys(value, ['kind', 'dataUrl'])) {
    return undefined
  }
  const bytes = dataUrl.startsWith(dataUrlStart) && decodeIconBase64(dataUrl.slice(dataUrlStart.length))
  return bytes && isIconPng(bytes) ? { kind, dataUrl } : undefined
}

/** Reads base64 only in the one form in which the bytes would be written. */
function decodeIconBase64(text: string): Uint8Array | undefined {
  // 65,536 bytes take up 87,384 characters, so a longer text is dropped before any decoding.
  if (text.length % 4 > 0 || text.length > Math.ceil(maxBytes / 3) * 4) return undefined
  if (!/^[A-Za-z\d+/]+={0,2}$/.test(text)) return undefined
  const bytes = base64ToBytes(text)
  // 87,384 characters can still hold 65,538 bytes, hence the second limit. Encoding again catches
  // unused bits that are set: "QR==" gives the same byte as "QQ==" but isn't how that byte is
  // written.
  return bytes.length <= maxBytes && bytesToBase64(bytes) === text ? bytes : undefined
}

function isIconPng(bytes: Uint8Array): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  if (signature.some((byte, i) => bytes[i] !== byte)) return false
  let dataLength = 0
  // A chunk is its length, its type, its data and a checksum, so 12 bytes besides the data. The
  // header chunk starts at 8 and, with 13 bytes of data, ends at 33, where the next one starts.
  for (let at = signature.length; at + 12 <= bytes.length; ) {
    const length = view.getUint32(at)
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8))
    const end = at + 12 + length
    const isFirst = at === signature.length
    // This also keeps the header first and single: its type has to appear at the first chunk and
    // nowhere else.
    if (end > bytes.length || isFirst !== (type === 'IHDR')) return false
    if (isFirst) {
      const isSquare = view.getUint32(at + 8) === size && view.getUint32(at + 12) === size
      if (length !== 13 || !isSquare || !pngHeaderFieldsValid(bytes, at)) return false
    }
    if (type === 'IDAT') dataLength += length
    if (type === 'IEND') return length === 0 && dataLength > 0 && end === bytes.length
    at = end
  }
  return false
}

/** The bit depths that each colour type allows. */
const bitDepths = new Map([
  [0, [1, 2, 4, 8, 16]],
  [2, [8, 16]],
  [3, [1, 2, 4, 8]],
  [4, [8, 16]],
  [6, [8, 16]],
])

/** Checks what follows the size in the header chunk at the offset. */
function pngHeaderFieldsValid(bytes: Uint8Array, offset: number): boolean {
  const [depth = -1, colourType = -1, compression, filter, interlace = -1] = bytes.subarray(offset + 16)
  const isAllowed = bitDepths.get(colourType)?.includes(depth) ?? false
  return isAllowed && compression === 0 && filter === 0 && (interlace === 0 || interlace === 1)
}
