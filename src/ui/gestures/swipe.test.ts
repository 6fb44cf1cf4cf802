/*
 * Checks the arithmetic of swipes and edge scrolling with plain numbers, without a page or events.
 * The cases lie close to the limits, such as 47 against 48 px of travel.
 */
import { expect, test } from 'vitest'
import { edgeScrollStep } from './edgeScrollStep.ts'
import { gestureAxisLock, swipeDecision, swipeShift } from './swipe.ts'

test.each([
  ['quick and short', [-30, 0, 50], 'left'],
  ['slow and short', [47, 0, 400], undefined],
  ['slow and far', [48, 10, 900], 'right'],
  ['steep', [50, 60, 50], undefined],
  ['hardly one', [19, 0, 1], undefined],
] as const)('a swipe that is %s', (_, [dx, dy, ms], decision) => {
  expect(swipeDecision(dx, dy, ms)).toBe(decision)
})

test('a view gives way only where there is another one', () => {
  const ways = { canLeft: true, canRight: false }
  // -100 gives way by 0.35 of it, -35; -1000 would give -350 and stops at -48; 100 gives 0 as
  // nothing lies that way.
  expect([-100, -1000, 100].map((dx) => swipeShift(dx, ways))).toEqual([-35, -48, 0])
  expect([gestureAxisLock(6, 6), gestureAxisLock(8, 8), gestureAxisLock(2, 10)]).toEqual([
    undefined,
    'horizontal',
    'vertical',
  ])
})

test('near its edges a list scrolls the faster the nearer', () => {
  const at = (y: number) => edgeScrollStep(y, 100, 500)
  expect([300, 155.9, 100, 0, 500].map((y) => Math.round(at(y)))).toEqual([0, -3, -16, -16, 16])
})
