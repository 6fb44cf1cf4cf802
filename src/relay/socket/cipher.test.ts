/*
 * Exercises encryption and the binary frame format with a fixed key, mostly as round trips. The
 * rest feeds in malformed, altered or borderline input and checks that it is refused or, for
 * frames, read as undefined.
 */
import { beforeAll, expect, test } from 'vitest'
import { looksEncrypted } from '#shared/text/cipherText.ts'
import {
  decodeBinaryFrame,
  decryptBytes,
  decryptMessage,
  decryptText,
  encodeBinaryFrame,
  encryptCommand,
  encryptText,
  importE2eKey,
} from './cipher.ts'

let key: CryptoKey

beforeAll(async () => {
  key = await importE2eKey(new Uint8Array(32).fill(1))
})

test('the same text is never encrypted the same way, and comes back', async () => {
  const [first, second] = await Promise.all([encryptText(key, '你好'), encryptText(key, '你好')])
  expect(first).not.toBe(second)
  expect(looksEncrypted(first)).toBe(true)
  expect([await decryptText(key, first), await decryptText(key, second)]).toEqual(['你好', '你好'])
})

// The first body starts with 123, an opening brace, which must not make the frame pass for JSON.
// An empty body still has to come back as bytes. The last one is written as base64 in three pieces
// of at most 786,432 bytes; that step divides by 3, so no padding lands in the middle.
test.each([
  ['some bytes', new Uint8Array([123, 0, 255])],
  ['no bytes at all', new Uint8Array()],
  ['more than one step of writing', new Uint8Array(2_000_000).map((_, at) => at * 31)],
])('a message carries %s', async (_, body) => {
  const { message, binaryBody } = await decryptMessage(key, await encryptCommand(key, { id: 'c' }, body))
  expect(message).toEqual({ id: 'c' })
  expect(Buffer.compare(binaryBody!, body)).toBe(0)
})

test('a message without bytes has none', async () => {
  const sealed = await encryptCommand(key, { id: 'c' })
  expect(await decryptMessage(key, sealed)).toEqual({ message: { id: 'c' } })
})

test.each(['', 'AAAAAAAAAAAAAAAA', '.AAAA', 'AAAA.'])('%j is malformed', async (sealed) => {
  await expect(decryptBytes(key, sealed)).rejects.toThrow('Malformed ciphertext')
})

test('an altered text and another key are refused', async () => {
  const sealed = await encryptText(key, 'secret')
  // Changes the fifth character from the end. It lies before the last group of four, whose padding
  // leaves some bits unused, so the change surely alters a byte and authentication fails.
  const flipped = sealed.replace(/.(?=.{4}$)/, (letter) => (letter === 'A' ? 'B' : 'A'))
  await expect(decryptText(key, flipped)).rejects.toThrow()
  await expect(decryptText(await importE2eKey(new Uint8Array(32)), sealed)).rejects.toThrow()
})

test('a binary frame is told from everything else by its first bytes', () => {
  // The smallest frame: four bytes of length, then `{}`.
  expect(decodeBinaryFrame(new Uint8Array([0, 0, 0, 2, 0x7b, 0x7d]))).toEqual({
    header: {},
    body: new Uint8Array(),
  })
  // `{"text":""}` takes 11 characters, so this header is 1,048,577 bytes long, one over the limit.
  const tooLongHeader = encodeBinaryFrame({ text: 'x'.repeat(1_048_577 - 11) }, new Uint8Array())
  expect(new DataView(tooLongHeader.buffer).getUint32(0)).toBe(1_048_577)
  expect(decodeBinaryFrame(tooLongHeader)).toBeUndefined()
  expect(decodeBinaryFrame(new TextEncoder().encode('{"a":1}'))).toBeUndefined()
  // Nine header bytes are announced but two follow.
  expect(decodeBinaryFrame(new Uint8Array([0, 0, 0, 9, 0x7b, 0x7d]))).toBeUndefined()
  expect(decodeBinaryFrame(new Uint8Array([0, 0, 0, 2, 0x7b, 0x7b]))).toBeUndefined()
})

// Twelve iv bytes make 16 base64 characters, hence the refusals at 15 and 17. After the dot 22
// letters are too few and 24 enough, with at most two equals signs.
test.each([
  [`${'A'.repeat(16)}.${'B'.repeat(22)}==`, false],
  [`${'A'.repeat(16)}.${'B'.repeat(24)}==`, true],
  [`${'A'.repeat(15)}.${'B'.repeat(24)}`, false],
  [`${'A'.repeat(17)}.${'B'.repeat(24)}`, false],
  [`${'A'.repeat(16)}.${'B'.repeat(24)}===`, false],
  [42, false],
])('%s looks encrypted: %s', (value, expected) => expect(looksEncrypted(value)).toBe(expected))
