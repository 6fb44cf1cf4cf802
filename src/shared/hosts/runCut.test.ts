/*
 * Checks that a valid cut comes back with its known fields alone, and that one bad field makes the
 * whole cut undefined.
 */
import { expect, test } from 'vitest'
import { parseRunCut } from './runCut.ts'

const cut = { revision: 0, runId: 'r-1', cutIndex: 4 }

test('a cut is copied without foreign fields', () => {
  expect(parseRunCut({ ...cut, extra: 1 })).toEqual(cut)
  expect(parseRunCut({ ...cut, messageId: 'm-1' })).toEqual({ ...cut, messageId: 'm-1' })
})

// A missing `messageId` is fine, but null isn't taken for missing.
test.each([
  { revision: -1 },
  { cutIndex: 1.5 },
  { cutIndex: '4' },
  { runId: ' ' },
  { messageId: '' },
  { messageId: null },
])('refused with %j', (change) => expect(parseRunCut({ ...cut, ...change })).toBeUndefined())
