/*
 * Tests the arithmetic behind swiping and long lists without rendering anything.
 */
import { expect, test } from 'vitest'
import { CardSwipe, staysOpen } from './CardSwipe.ts'
import { drawnRows } from './drawnRows.ts'

// Each row has the pull across and down, the offset expected for a width of 132, and whether the
// card stays open.
test.each<[string, number, number, number | undefined, boolean]>([
  ['a short pull snaps back', -50, 0, -50, false],
  ['a longer one stays open', -60, 4, -60, true],
  ['it ends where the actions begin', -300, 0, -132, true],
  ['nothing lies on the other side', 80, 0, 0, false],
  ['a mostly vertical drag scrolls', -12, 11, undefined, false],
])('%s', (_, dx, dy, offset, isOpen) => {
  const swipe = new CardSwipe()
  swipe.start(200, 100, 0)
  const pulled = swipe.move(200 + dx, 100 + dy, 132)
  expect(pulled).toBe(offset)
  expect(swipe.end()).toBe(offset !== undefined)
  expect(staysOpen(pulled ?? 0, 132)).toBe(isOpen)
})

test('only rows in sight are drawn, and the others keep their room', () => {
  const parts = [
    { key: 'a', title: 'A', rows: [100, 100, 100] },
    { key: 'b', rows: [100, 100, 100] },
  ]
  // The first title takes 28, so the first row ends at 128, above 130. The second part begins at
  // 348 after a gap of 20, and its last row at 548, below 460.
  const drawn = drawnRows(parts, (height) => height, { top: 130, bottom: 460 })
  expect(drawn.map(({ part: _, ...place }) => place)).toEqual([
    { from: 1, to: 3, before: 100, after: 0 },
    { from: 0, to: 2, before: 0, after: 100 },
  ])
})
