/*
 * Holds the byte count against what JSON.stringify and TextEncoder really give, then feeds it
 * values that must be refused without being written out.
 */
import { expect, test } from 'vitest'
import { fitsAsJson } from './jsonSize.ts'

test.each([
  [null],
  ['好 "x"\n'],
  [[]],
  [{}],
  [[1, undefined, Number.NaN, [true]]],
  [{ a: undefined, '"b"': { c: [{}, ''] }, d: -1.5e-7 }],
])('%j has as many bytes as it really has', (value) => {
  const bytes = new TextEncoder().encode(JSON.stringify(value)).length
  expect([fitsAsJson(value, bytes), fitsAsJson(value, bytes - 1)]).toEqual([true, false])
})

const ring: unknown[] = []
ring.push(ring)

// The ring and the holes use up the bytes or the stack, 1n makes JSON.stringify throw, and the
// last two are refused unread.
test.each([
  ['a ring', ring],
  ['a list of holes', Array(1e9)],
  ['a number that JSON lacks', 1n],
  ['bytes', new Uint8Array(1e7)],
  ['a wrapped text', Object('x')],
])('%s never fits', (_, value) => expect(fitsAsJson(value, 270_000)).toBe(false))

// Written out, the field stands there 20 ** 5 = 3,200,000 times. Each takes at least ten bytes, as
// in {"name":1}, so the budget must run out before 27,000 reads.
test('a message is read only as far as it might fit', () => {
  let reads = 0
  const field = {
    get name() {
      return ++reads
    },
  }
  let message: unknown[] = [field]
  for (let depth = 0; depth < 5; depth++) message = Array(20).fill(message)
  expect(fitsAsJson(message, 270_000)).toBe(false)
  expect(reads).toBeLessThan(270_000 / 10)
})
