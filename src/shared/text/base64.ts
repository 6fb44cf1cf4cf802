const alphabet = new TextEncoder().encode('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/')
const padding = '='.charCodeAt(0)
const ascii = new TextDecoder()

/** Standard base64 with padding. The platform's `btoa` takes ten times as long, as it wants a text first. */
export const bytesToBase64 = (bytes: Uint8Array): string =>
  (bytes as Uint8Array & { toBase64?(): string }).toBase64?.() ?? encoded(bytes)

/** For browsers that can't do it themselves yet. */
function encoded(bytes: Uint8Array) {
  const text = new Uint8Array(Math.ceil(bytes.length / 3) * 4)
  let end = 0
  for (let at = 0; at < bytes.length; at += 3) {
    const group = (bytes[at]! << 16) | ((bytes[at + 1] ?? 0) << 8) | (bytes[at + 2] ?? 0)
    text[end++] = alphabet[group >> 18]!
    text[end++] = alphabet[(group >> 12) & 63]!
    text[end++] = alphabet[(group >> 6) & 63]!
    text[end++] = alphabet[group & 63]!
  }
  const missing = (3 - (bytes.length % 3)) % 3
  return ascii.decode(text.fill(padding, text.length - missing))
}

/** Reads standard base64; fails on any other text. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at)
  return bytes
}

export const blobToBase64 = async (blob: Blob) => bytesToBase64(new Uint8Array(await blob.arrayBuffer()))
