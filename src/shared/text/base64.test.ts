/*
 * Compares the encoding with Node's own and reads it back, for lengths of every remainder by
 * three.
 */
import { expect, test } from 'vitest'
import { base64ToBytes, bytesToBase64 } from './base64.ts'

test.each([0, 1, 2, 3, 4, 255, 100_000])(
  '%i bytes are written as everywhere else, and read back',
  (length) => {
    // Bytes wrap at 256: index 37 gives 259, stored as 3.
    const bytes = new Uint8Array(length).map((_, at) => at * 7)
    const text = bytesToBase64(bytes)
    expect(text).toBe(Buffer.from(bytes).toString('base64'))
    expect(base64ToBytes(text)).toEqual(bytes)
  },
)
