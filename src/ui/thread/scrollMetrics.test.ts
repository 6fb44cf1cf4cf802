/*
 * Checks, as tables of numbers, how scroll positions become clamped metrics, a jump button that is
 * shown or not, and a thread that follows its tail or has been left.
 */
import { expect, test } from 'vitest'
import { followStateAfterScroll, scrollMetrics, shouldShowJumpToBottom } from './scrollMetrics.ts'

test.each([
  ['in the middle', [100, 1000, 400], { top: 100, maxTop: 600, distance: 500 }],
  ['pulled beyond its end', [640, 1000, 400], { top: 600, maxTop: 600, distance: 0 }],
  ['pulled beyond its start', [-30, 1000, 400], { top: 0, maxTop: 600, distance: 600 }],
  ['with room to spare', [0, 300, 400], { top: 0, maxTop: 0, distance: 0 }],
])('a thread %s', (_, [scrollTop, scrollHeight, clientHeight], metrics) =>
  expect(
    scrollMetrics({ scrollTop: scrollTop!, scrollHeight: scrollHeight!, clientHeight: clientHeight! }),
  ).toEqual(metrics),
)

// A shown button goes at 40 px, a hidden one comes only beyond 120. At 100 px either stays as it
// was, which keeps it from flickering.
test.each([
  [true, 40, true, false],
  [false, 100, true, false],
  [true, 100, true, true],
  [false, 121, true, true],
  [false, 900, false, false],
  [true, 900, false, true],
])('shown %s, %i px away, far allowed %s: %s', (shown, distance, allowFar, next) =>
  expect(shouldShowJumpToBottom(shown, distance, allowFar)).toBe(next),
)

/**
 * A thread at rest at its tail, of which each row changes a part. As `top` plus `distance` is 500
 * here, a `lastTop` of 530 is cut to 500 and the spring back counts as no movement.
 */
const scrolled = { lastTop: 500, top: 500, distance: 0, away: false, byHand: false }

test.each([
  ['the hand takes it away from the tail', { top: 480, distance: 20, byHand: true }, false, true],
  ['growing content does not', { distance: 60 }, true, false],
  ['80 px are no longer the tail', { distance: 80 }, false, false],
  ['once away, coming near is not enough', { distance: 30, away: true }, false, true],
  ['the very tail is', { away: true }, true, false],
  ['so is the hand moving towards it', { top: 520, distance: 30, away: true, byHand: true }, true, false],
  ['springing back from beyond the end is no move', { lastTop: 530, byHand: true }, true, false],
])('%s', (_, change, atBottom, away) =>
  expect(followStateAfterScroll({ ...scrolled, ...change })).toEqual({ atBottom, away }),
)
