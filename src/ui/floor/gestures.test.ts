/*
 * Drives PagePull and FloorDrag with made-up finger samples and checks what each move answers, how
 * far the page has come and whether lifting the finger would open the floor. Both keep state
 * between moves, so the order of samples within a case matters. The sums from floorArithmetic are
 * checked at the edges of their ranges.
 */
import { expect, test } from 'vitest'
import { FloorDrag, type HeldFloor } from './FloorDrag.ts'
import { filledCells, isPullPastMiniAppEntry, pageFading } from './floorArithmetic.ts'
import { PagePull } from './PagePull.ts'

const at = (x: number, y: number, time = 0) => ({ x, y, at: time })

// Offsets count from the touch at (100, 100), not from the move before. The page trails the finger
// by the 16 px it took to begin: 60 px down gives 60 - 16 = 44.
test.each([
  ['15 px do nothing yet, but the browser may not scroll', [[0, 15]], 'claims', 0],
  ['from 16 px on the page follows, beginning where it is', [[0, 16]], 'moves', 0],
  ['it follows a slanting finger', [[12, 16]], 'moves', 0],
  ['but not one that is too slanting', [[13, 16]], 'unsure', 0],
  ['a finger that goes sideways turns pages', [[12, 12]], 'other', 0],
  ['one that goes up scrolls', [[0, -7]], 'other', 0],
  [
    'once it has the page it may go anywhere',
    [
      [0, 20],
      [90, 60],
    ],
    'moves',
    44,
  ],
  [
    'and back up',
    [
      [0, 40],
      [0, -30],
    ],
    'moves',
    0,
  ],
] as const)('a pull: %s', (_, ways, does, distance) => {
  const pull = new PagePull(at(100, 100), () => true)
  const last = ways.map(([dx, dy]) => pull.move(at(100 + dx, 100 + dy))).at(-1)
  expect(last).toBe(does)
  expect(pull.distance).toBe(distance)
})

test('a list that comes to its top under the finger is pulled from there on', () => {
  let isAtTop = false
  const pull = new PagePull(at(0, 0), () => isAtTop)
  expect(pull.move(at(0, 200))).toBe('unsure')
  isAtTop = true
  expect(pull.move(at(0, 300))).toBe('unsure')
  expect(pull.move(at(0, 315))).toBe('claims')
  expect(pull.move(at(0, 350))).toBe('moves')
  // The pull counts from 300, the first sample with the list at its top: 350 - 300 - 16 = 34.
  expect(pull.distance).toBe(34)
  isAtTop = false
  expect(pull.move(at(0, 360))).toBe('other')
})

test('cells fill on the way, and the last one keeps a trembling finger', () => {
  // A cell stands for 220 / 4 = 55 px, so 54 fills none and 219 still only three.
  expect([0, 54, 55, 110, 165, 219].map((pulled) => filledCells(pulled, false))).toEqual([0, 0, 1, 2, 3, 3])
  const pull = new PagePull(at(0, 0), () => true)
  const opens = (pulled: number) => {
    pull.move(at(0, pulled))
    return pull.opensWhenLifted()
  }
  // One pull goes through all five in turn: 220 makes it ready, 200 is just within the 20 px of
  // grace, 199 ends that, and 219 is then too little again.
  expect([219, 220, 200, 199, 219].map(opens)).toEqual([false, true, true, false, false])
  expect(isPullPastMiniAppEntry(200, false)).toBe(false)
})

const open: HeldFloor = { distance: 800, height: 800, open: true, goingTo: undefined }
const returning: HeldFloor = { distance: 150, height: 800, open: false, goingTo: 'closed' }
const opening: HeldFloor = { distance: 300, height: 800, open: true, goingTo: 'open' }
const closing: HeldFloor = { ...opening, goingTo: 'closed' }

// Each way is an offset from the touch and its time in ms. A quarter of 800 is 200, and 200 px in
// 900 ms is too slow for a flick; 20 px up in 32 ms is -0.625 px per ms, beyond the -0.5 needed.
// The returning floor starts at 150, so 70 more reach the 220 that open it.
test.each([
  ['an open floor, pushed up by a quarter, closes', open, [[-200, 900]], false],
  ['pushed less it stays', open, [[-199, 900]], true],
  [
    'a quick flick closes it',
    open,
    [
      [-10, 16],
      [-30, 48],
    ],
    false,
  ],
  [
    'a finger that rests before it lets go is not quick',
    open,
    [
      [-10, 16],
      [-30, 48],
      [-30, 400],
    ],
    true,
  ],
  ['a returning floor that is touched goes on', returning, [], false],
  ['pulled far enough it opens', returning, [[70, 300]], true],
  ['pulled less it returns', returning, [[60, 300]], false],
  ['an opening floor that is touched goes on', opening, [], true],
  ['pushed back it closes', opening, [[-20, 300]], false],
  ['a closing floor that is touched goes on', closing, [], false],
  ['pulled down again it stays', closing, [[20, 300]], true],
] as const)('%s', (_, held, ways, opens) => {
  const drag = new FloorDrag(held, at(0, 500))
  // Without ways nothing moves, and the answer rests on where the floor was going.
  for (const [dy, time] of ways) expect(drag.move(at(0, 500 + dy, time))).toBe('moves')
  expect(drag.opensWhenLifted()).toBe(opens)
})

test('an open floor goes up only, and not with a finger that goes sideways', () => {
  expect(new FloorDrag(open, at(0, 0)).move(at(0, 20))).toBe('other')
  expect(new FloorDrag(open, at(0, 0)).move(at(20, -20))).toBe('other')
  expect(new FloorDrag(open, at(0, 0)).move(at(0, -8))).toBe('unsure')
})

test('the page is gone when the floor covers it', () => {
  expect([0, 0.5, 1].map(pageFading)).toEqual([0, 0.5, 1])
})
