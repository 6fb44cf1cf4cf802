/*
 * Runs a table of scroll positions through the calculation and compares the sides as words. With
 * 500 in 300 the farthest position is 200, so 199 leaves one pixel, which is too little to count.
 */
import { expect, test } from 'vitest'
import { sidewaysOverflow } from './sidewaysOverflow.ts'

test.each([
  ['what fits has no fades', 300, 300, 0, false, ''],
  ['a strip begins with more at its end', 500, 300, 0, false, 'right'],
  ['in the middle there is more on both sides', 500, 300, 100, false, 'left right'],
  ['a pixel is nothing', 500, 300, 199, false, 'left'],
  ['from right to left it begins with more on the left', 500, 300, 0, true, 'left'],
  ['and ends with more on the right', 500, 300, -200, true, 'right'],
  ['a hidden one has none', 500, 0, 0, false, ''],
])('%s', (_, scrollWidth, clientWidth, scrollLeft, isRightToLeft, sides) => {
  // Joining the names of the true sides lets one string stand for both flags.
  const { left, right } = sidewaysOverflow({ scrollWidth, clientWidth, scrollLeft, isRightToLeft })
  expect([left && 'left', right && 'right'].filter(Boolean).join(' ')).toBe(sides)
})
