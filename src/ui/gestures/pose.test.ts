/*
 * Pins the arithmetic of the swipe's poses and of the time a released page takes, including values
 * out of range or not a number.
 */
import { expect, test } from 'vitest'
import { edgeSwipePose, settleMs } from './pose.ts'

test.each([
  ['in place', 0, 400, 'translateX(0px)', 0.16, 'translateX(-120px)', 0.9],
  ['half way', 0.5, 390, 'translateX(195px)', 0.08, 'translateX(-58.5px)', 0.95],
  ['off the screen', 1, 400, 'translateX(400px)', 0, 'translateX(0px)', 1],
  ['beyond the end', 1.4, 400, 'translateX(400px)', 0, 'translateX(0px)', 1],
  ['without a number', Number.NaN, Number.NaN, 'translateX(0px)', 0.16, 'translateX(0px)', 0.9],
])('%s', (_, progress, width, top, shadow, under, brightness) =>
  expect(edgeSwipePose(progress, width)).toEqual({
    top: { transform: top, boxShadow: `-6px 0 24px rgb(0 0 0 / ${shadow})` },
    under: { transform: under, filter: `brightness(${brightness})` },
  }),
)

// Speeds below 900 px/s count as 900, so 400 px would take 444 ms and is capped at 320. The sign
// of the speed doesn't matter.
test.each([
  [100, 0, 120],
  [20, 2000, 120],
  [400, 0, 320],
  [400, -2000, 200],
  [-3, 0, 120],
])('%i px at %i px/s take %i ms', (distance, speed, ms) => expect(settleMs(distance, speed)).toBe(ms))
