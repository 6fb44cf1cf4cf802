/*
 * Checks the limits of the list column's width as plain numbers, then how a chosen width is read
 * from and written to a store in memory.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { clampSplitLeft, SplitLeftWidth, shownSplitLeft, splitLeftKey } from './splitWidth.ts'

// With 700 px the limit is the smaller of 385 (55 %) and 376 (700 - 324). With 500 px that gives
// 176, and the minimum of 300 wins.
test.each([
  ['a large window starts with 380 px', undefined, 1024, 380],
  ['so does one of 720 px', undefined, 720, 380],
  ['a smaller one with 300', undefined, 719, 300],
  ['a chosen width stands', 420, 1024, 420],
  ['but never leaves less than 324 px for the detail', 420, 700, 376],
  ['nor less than 45 %', 900, 1000, 550],
  ['and the list keeps 300 px where both are too much', 900, 500, 300],
])('%s', (_, chosen, usable, width) => expect(shownSplitLeft(chosen, usable)).toBe(width))

// 55 % of 1024 is 563.2, rounded down.
test('an unbounded width gives the largest one', () =>
  expect(clampSplitLeft(Number.POSITIVE_INFINITY, 1024)).toBe(563))

test.each([
  ['412', 412],
  ['wide', undefined],
  ['0', undefined],
  ['-20', undefined],
  ['Infinity', undefined],
])('a stored "%s" is read as %s', (stored, width) =>
  expect(new SplitLeftWidth(memoryKeyValue({ [splitLeftKey]: stored })).snapshot()).toBe(width),
)

test('the default width is never stored', () => {
  const store = memoryKeyValue()
  const width = new SplitLeftWidth(store)
  width.choose(411.6)
  expect(store.get(splitLeftKey)).toBe('412')
  width.choose(380)
  expect(store.keys()).toEqual([])
  width.choose(500)
  // Undefined is saved as the default width, which removes the stored 500.
  width.choose(undefined)
  expect(store.keys()).toEqual([])
  expect(width.snapshot()).toBeUndefined()
})
