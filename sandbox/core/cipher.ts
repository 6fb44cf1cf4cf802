/*
 * Seals and opens messages with AES-256-GCM, as base64 of the IV, a dot, and base64 of the
 * ciphertext with its tag. The plaintext is bare JSON, or a length, the JSON and raw bytes.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'

const ivBytes = 12
const tagBytes = 16
const maxHeaderBytes = 1 << 20

/** What passes between a phone and a computer: a JSON object, with raw bytes beside it or without. */
export interface Sealed {
  message: Record<string, unknown>
  bytes?: Uint8Array
}

export function seal(key: Buffer, { message, bytes }: Sealed) {
  // GCM must not use an IV twice with the same key, so each payload gets a fresh one.
  const iv = randomBytes(ivBytes)
  const cipher = createCipheriv('aes-256-gcm', key, iv)
  const header = Buffer.from(JSON.stringify(message))
  const plain = bytes ? Buffer.concat([lengthOf(header), header, bytes]) : header
  const sealed = Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()])
  return `${iv.toString('base64')}.${sealed.toString('base64')}`
}

function lengthOf(header: Buffer) {
  const length = Buffer.alloc(4)
  length.writeUInt32BE(header.length)
  return length
}

/** Throws when the payload isn't exactly what a phone with this key would send. */
export function unseal(key: Buffer, payload: string): Sealed {
  const [iv, sealed, ...rest] = payload.split('.').map(fromBase64)
  if (!iv || !sealed || rest.length > 0) throw new Error('payload is not "IV.ciphertext"')
  if (iv.length !== ivBytes) throw new Error(`payload has an IV of ${iv.length} bytes`)
  const decipher = createDecipheriv('aes-256-gcm', key, iv)
  decipher.setAuthTag(sealed.subarray(-tagBytes))
  // `final()` throws when the tag doesn't match, so nothing unauthenticated is parsed.
  const plain = Buffer.concat([decipher.update(sealed.subarray(0, -tagBytes)), decipher.final()])
  // 0x7b is "{". A length within the limit starts with a zero byte, so the two forms can't be
  // confused.
  if (plain[0] === 0x7b) return { message: parse(plain) }
  const headerEnd = 4 + plain.readUInt32BE()
  // Checked first because `subarray` would silently cut off at the end.
  if (headerEnd > 4 + maxHeaderBytes || headerEnd > plain.length)
    throw new Error('binary frame has a wrong length')
  return { message: parse(plain.subarray(4, headerEnd)), bytes: plain.subarray(headerEnd) }
}

function fromBase64(text: string) {
  const bytes = Buffer.from(text, 'base64')
  // Node's decoder skips characters it doesn't know; encoding again exposes them.
  if (!text || bytes.toString('base64') !== text) throw new Error('payload is not canonical base64')
  return bytes
}

function parse(json: Buffer): Record<string, unknown> {
  const message: unknown = JSON.parse(json.toString())
  if (typeof message !== 'object' || message === null) throw new Error('message is not an object')
  return message as Record<string, unknown>
}
