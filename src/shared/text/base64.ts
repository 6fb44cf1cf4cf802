const sliceLength = 32_766

/** Standard base64 with padding, written in slices so that many megabytes never pass through one call. */
export function bytesToBase64(bytes: Uint8Array): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += sliceLength) {
    text += btoa(String.fromCharCode(...bytes.subarray(at, at + sliceLength)))
  }
  return text
}

/** Reads standard base64; fails on any other text. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at)
  return bytes
}
