import { hexOf } from './hex.ts'

/** The SHA-256 of the bytes as 64 lower-case hex digits. */
export async function sha256Hex(bytes: ArrayBuffer) {
  return hexOf(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)))
}
