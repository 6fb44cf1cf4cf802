import { nextTask } from '#shared/nextTask.ts'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'

const ivBytes = 12
const binaryHeaderMaxBytes = 1_048_576
const openingBrace = 0x7b

const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { ignoreBOM: true })

export interface DecryptedMessage {
  message: unknown
  /** The raw bytes that came with the message, when it travelled as a binary frame. */
  binaryBody?: Uint8Array<ArrayBuffer>
}

export const importE2eKey = (raw: Uint8Array<ArrayBuffer>) =>
  crypto.subtle.importKey('raw', raw, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])

export const encryptText = (key: CryptoKey, text: string) => encryptBytes(key, encoder.encode(text))

/** Encrypts a message, as a binary frame when bytes go along (none at all still make one). */
export const encryptCommand = (key: CryptoKey, message: object, body?: Uint8Array) =>
  body ? encryptBytes(key, encodeBinaryFrame(message, body)) : encryptText(key, JSON.stringify(message))

async function encryptBytes(key: CryptoKey, plain: Uint8Array<ArrayBuffer>) {
  const iv = crypto.getRandomValues(new Uint8Array(ivBytes))
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, plain)
  return `${bytesToBase64(iv)}.${await unhurriedBase64(new Uint8Array(sealed))}`
}

export async function decryptBytes(key: CryptoKey, sealed: string) {
  const [iv, body] = sealed.split('.', 2)
  if (!iv || !body) throw new Error('Malformed ciphertext')
  const plain = await crypto.subtle.decrypt(
    { name: 'AES-GCM', iv: base64ToBytes(iv) },
    key,
    base64ToBytes(body),
  )
  return new Uint8Array(plain)
}

export const decryptText = async (key: CryptoKey, sealed: string) =>
  decoder.decode(await decryptBytes(key, sealed))

export async function decryptMessage(key: CryptoKey, sealed: string): Promise<DecryptedMessage> {
  const plain = await decryptBytes(key, sealed)
  const frame = decodeBinaryFrame(plain)
  return frame
    ? { message: frame.header, binaryBody: frame.body }
    : { message: JSON.parse(decoder.decode(plain)) }
}

/** The header's length in four bytes, the header as JSON, the body. */
export function encodeBinaryFrame(header: object, body: Uint8Array) {
  const head = encoder.encode(JSON.stringify(header))
  const frame = new Uint8Array(4 + head.length + body.length)
  new DataView(frame.buffer).setUint32(0, head.length)
  frame.set(head, 4)
  frame.set(body, 4 + head.length)
  return frame
}

/** Reads a binary frame, or gives undefined for a plain message. */
export function decodeBinaryFrame(plain: Uint8Array<ArrayBuffer>) {
  if (plain.length < 6 || plain[0] === openingBrace) return undefined
  const length = new DataView(plain.buffer, plain.byteOffset).getUint32(0)
  if (length < 2 || length > binaryHeaderMaxBytes || length > plain.length - 4) return undefined
  try {
    const header: unknown = JSON.parse(decoder.decode(plain.subarray(4, 4 + length)))
    return { header, body: plain.subarray(4 + length) }
  } catch {
    return undefined
  }
}

const unhurriedStep = 786_432

/** Writes base64 with a pause every few milliseconds, so that a large file doesn't freeze the page. */
async function unhurriedBase64(bytes: Uint8Array) {
  let text = bytesToBase64(bytes.subarray(0, unhurriedStep))
  for (let at = unhurriedStep; at < bytes.length; at += unhurriedStep) {
    await nextTask()
    text += bytesToBase64(bytes.subarray(at, at + unhurriedStep))
  }
  return text
}
