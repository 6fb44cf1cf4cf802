/*
 * Makes a key pair for one session and turns the other end's public key into an AES key: ECDH
 * gives shared bits, and HKDF mixes them with the session's id, so the same two pairs get another
 * key in another session.
 */
import { base64ToBytes } from '#shared/text/base64.ts'

const curve = { name: 'ECDH', namedCurve: 'P-256' }
const publicKeyBytes = 65
const uncompressedPoint = 4
/** Both ends have to use the same. */
const purpose = 'pemberlo-friend-remote-v1'

const bytesOf = (text: string) => new TextEncoder().encode(text)

/**
 * `false` keeps the private key from being exported; a public key can be exported regardless.
 */
export const makeKeyPair = () => crypto.subtle.generateKey(curve, false, ['deriveBits'])

/** The key of one session, which only its two ends can work out. */
export async function deriveSessionKey(own: CryptoKey, peerKey: string, sessionId: string) {
  const point = base64ToBytes(peerKey)
  // The format byte and two coordinates of 32 bytes make 65.
  if (point.length !== publicKeyBytes || point[0] !== uncompressedPoint) throw new Error('Malformed peer key')
  const peer = await crypto.subtle.importKey('raw', point, curve, false, [])
  const shared = await crypto.subtle.deriveBits({ name: 'ECDH', public: peer }, own, 256)
  const material = await crypto.subtle.importKey('raw', shared, 'HKDF', false, ['deriveKey'])
  return crypto.subtle.deriveKey(
    { name: 'HKDF', hash: 'SHA-256', salt: bytesOf(sessionId), info: bytesOf(purpose) },
    material,
    { name: 'AES-GCM', length: 256 },
    false,
    ['encrypt', 'decrypt'],
  )
}
