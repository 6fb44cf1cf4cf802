import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'

const text = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))

/** Ten bytes head each key frame: bit 0 says what it is, and a fixed mark follows. */
const isKeyframe = (chunk: Uint8Array) =>
  chunk.length >= 10 && !(chunk[0]! & 1) && chunk[3] === 0x9d && chunk[4] === 0x01 && chunk[5] === 0x2a

/** A lossy WebP is a key frame of VP8 in a wrapping; this takes it out. Both are base64. */
export function vp8KeyframeFromWebp(webp: string): string {
  const bytes = base64ToBytes(webp)
  const view = new DataView(bytes.buffer)
  const isWebp = text(bytes, 0) === 'RIFF' && text(bytes, 8) === 'WEBP'
  for (let at = 12; isWebp && at + 8 <= bytes.length; ) {
    const size = view.getUint32(at + 4, true)
    const end = at + 8 + size
    if (end > bytes.length) break
    const chunk = bytes.subarray(at + 8, end)
    if (text(bytes, at) === 'VP8 ' && isKeyframe(chunk)) return bytesToBase64(chunk)
    at = end + (size % 2)
  }
  throw new Error('Invalid VP8 keyframe')
}
