/*
 * Pins the hash to a fixed value, since both sides must compute the same one, and checks which
 * texts count as a hash.
 */
import { expect, test } from 'vitest'
import { isWireHash, wireHash } from './wireHash.ts'

test('hashes are the ones that computers make', () => {
  expect(wireHash([])).toBe('1mjsfpb3rfi')
  // JSON has no text for undefined, so it is hashed as 'null'.
  expect(wireHash(undefined)).toBe(wireHash(null))
  expect(wireHash({ a: 1, b: 2 })).not.toBe(wireHash({ b: 2, a: 1 }))
})

test.each([
  ['0123456789a', true],
  ['0123456789A', false],
  ['0123456789', false],
  [7, false],
])('%j is a hash: %s', (text, expected) => expect(isWireHash(text)).toBe(expected))
