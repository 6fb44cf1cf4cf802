/*
 * Pins down the arithmetic of the deck's poses and the rule for when a release turns to another
 * picture.
 */
import { expect, test } from 'vitest'
import {
  stackDepthPose,
  stackDragPose,
  stackExitPose,
  stackSwipeStep,
  stackTransform,
  wrapIndex,
} from './poses.ts'

// A throw needs 10 px, a speed of 0.3 and both in the same direction; otherwise it takes 36 px.
test.each([
  ['20 px, thrown', -20, -0.5, 5, 1],
  ['20 px, slowly', -20, -0.2, 5, 0],
  ['36 px at any speed', 36, 0, 5, -1],
  ['thrown back', 20, -0.5, 5, 0],
  ['a single picture', -90, -1, 1, 0],
])('a deck is leafed through: %s', (_, dx, velocity, count, step) => {
  expect(stackSwipeStep(dx, velocity, count)).toBe(step)
})

test('cards turn with the finger and come up from below', () => {
  expect([wrapIndex(-1, 5), wrapIndex(5, 5), wrapIndex(3, 0)]).toEqual([4, 0, 0])
  expect(stackTransform(stackDragPose(-28))).toBe('translate(-28px, 0px) rotate(-2deg) scale(1)')
  expect(stackDragPose(900).rot).toBe(16)
  expect(stackExitPose(224).x).toBe(-108)
  // Half the way up, depth 2 counts as 1.5, so y is 6 * 1.5 = 9. A progress of 7 is clamped to 1,
  // which brings depth 1 to rest at 0.
  expect(stackDepthPose(2, 0.5)).toEqual({ scale: 1 - 0.05 * 1.5, y: 9, rot: 2.2 * 1.5 })
  expect(stackDepthPose(1, 7)).toEqual({ scale: 1, y: 0, rot: 0 })
})
