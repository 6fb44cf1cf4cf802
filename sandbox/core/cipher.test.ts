/*
 * Checks `unseal` against payloads sealed by Web Crypto instead of by `seal`, so that a mistake
 * shared by both functions can't hide. It also checks that a wrong key and a wrong number of parts
 * are refused.
 */
import { expect, test } from 'vitest'
import { seal, unseal } from './cipher.ts'

const key = Buffer.alloc(32, 7)
const iv = Buffer.alloc(12, 9)

/** Sealed by the platform's own cipher, as a browser does it. */
async function sealedElsewhere(plain: Uint8Array<ArrayBuffer>) {
  const handle = await crypto.subtle.importKey('raw', key, 'AES-GCM', false, ['encrypt'])
  // Web Crypto appends the tag to the ciphertext, which is where `unseal` looks for it.
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, handle, plain)
  return `${iv.toString('base64')}.${Buffer.from(sealed).toString('base64')}`
}

test('opens what a browser sealed, with raw bytes or without', async () => {
  const json = new TextEncoder().encode('{"id":"c-1"}')
  expect(unseal(key, await sealedElsewhere(json))).toEqual({ message: { id: 'c-1' } })
  // Four bytes of big-endian length, here 12, then the JSON; 5 and 6 are the raw bytes.
  const frame = new Uint8Array([0, 0, 0, json.length, ...json, 5, 6])
  const { message, bytes } = unseal(key, await sealedElsewhere(frame))
  expect(message).toEqual({ id: 'c-1' })
  expect([...bytes!]).toEqual([5, 6])
})

test('refuses a payload that no phone with this key sent', async () => {
  const payload = seal(key, { message: { id: 'c-1' } })
  expect(() => unseal(Buffer.alloc(32), payload)).toThrow()
  // Without the dot the text is still canonical base64, so it is the count of parts that fails.
  expect(() => unseal(key, payload.replace('.', ''))).toThrow('payload is not "IV.ciphertext"')
  expect(() => unseal(key, `${payload}.AAAA`)).toThrow('payload is not "IV.ciphertext"')
})
