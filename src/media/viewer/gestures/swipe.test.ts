/*
 * Checks the rules of swipe.ts and dismiss.ts on and beside their thresholds, with bare numbers
 * and no gesture objects. Ways are px, negative to the left or up, and speeds are px per ms.
 */
import { expect, test } from 'vitest'
import {
  dismissBackdropAlpha,
  dismissProgress,
  dismissScale,
  isDismissStart,
  shouldDismiss,
} from './dismiss.ts'
import { edgeDamping, isHorizontalSwipe, swipePageDirection, swipeSettleMs, swipeVelocity } from './swipe.ts'

// Columns are name, dx, dy, vx and the expected step. The slanting way fails because 70 is less
// than 1.2 * 60.
test.each([
  ['50 px and fast', -50, 0, -0.5, 1],
  ['50 px and slow', -50, 0, -0.3, 0],
  ['70 px at any speed', -70, 0, 0, 1],
  ['60 px are enough', 60, 0, 0, -1],
  ['59 are not', 59, 0, 0, 0],
  ['a flick of 18 px', 18, 0, 0.45, -1],
  ['a flick thrown back', 40, 0, -2, 0],
  ['a slanting way', -70, 60, -1, 0],
  ['no way at all', 0, 0, 3, 0],
])('a swipe turns the page: %s', (_, dx, dy, vx, step) => {
  expect(swipePageDirection(dx, dy, vx, true, true)).toBe(step)
})

test('at the ends there is no page to turn, and the last one gives way a little', () => {
  expect(swipePageDirection(-200, 0, -2, false, true)).toBe(0)
  expect(swipePageDirection(200, 0, 2, true, false)).toBe(0)
  expect([edgeDamping(-100, false), edgeDamping(-100, true)]).toEqual([-30, -100])
})

test('a finger pages only when it goes sideways', () => {
  // 10 is not beyond 10, 11 exceeds 1.2 * 9 = 10.8, and 12 only equals 1.2 * 10.
  expect([isHorizontalSwipe(10, 0), isHorizontalSwipe(-11, 9), isHorizontalSwipe(12, 10)]).toEqual([
    false,
    true,
    false,
  ])
})

// Speed counts as at least 0.9: 390 / 0.9 is 433, cut to 320, and 20 / 3 is raised to 140.
test.each([
  [390, 0, 320],
  [180, 1, 180],
  [20, 3, 140],
])('%d px at %d px/ms take %d ms', (distance, v, ms) => expect(swipeSettleMs(distance, v)).toBe(ms))

test('two events of one moment leave the speed as it was', () => {
  expect([swipeVelocity(2, 30, 0), swipeVelocity(2, 30, 10)]).toEqual([2, 3])
})

test.each([
  ['far', 120, 0, true],
  ['fast', 50, 1, true],
  ['neither', 50, 0.2, false],
  ['a mere twitch', 40, 5, false],
])('a pull down closes: %s', (_, dy, vy, closes) => expect(shouldDismiss(dy, vy)).toBe(closes))

test('the further a picture is pulled, the smaller it gets and the more of the page shows', () => {
  expect([dismissProgress(-20), dismissProgress(160), dismissProgress(900)]).toEqual([0, 0.5, 1])
  expect([dismissScale(0.5), dismissBackdropAlpha(0.5)]).toEqual([0.8, 0.575])
  // 13 px pass the limit of 12, but beside 12 px sideways they would need more than 14.4.
  expect([isDismissStart(0, 12), isDismissStart(10, 13), isDismissStart(12, 13)]).toEqual([
    false,
    true,
    false,
  ])
})
