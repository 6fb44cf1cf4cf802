/*
 * Checks that the file name holds the zero-padded local date and minute, or neither without a
 * time.
 */
import { expect, test } from 'vitest'
import { longTextFileName } from './longText.ts'

test('a long text is named after its local minute', () => {
  expect(longTextFileName(new Date(2026, 0, 5, 7, 3))).toBe('长文本-20260105-0703.txt')
  expect(longTextFileName(new Date(2026, 11, 31, 23, 59).getTime())).toBe('长文本-20261231-2359.txt')
  expect(longTextFileName()).toBe('长文本.txt')
})
