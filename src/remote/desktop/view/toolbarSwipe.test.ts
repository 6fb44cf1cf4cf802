/*
 * Plays fingers through a ToolbarSwipe and checks the step it gives, the display that step leads
 * to, and whether the click afterwards still counts.
 */
import { expect, test } from 'vitest'
import { displayBeside, ToolbarSwipe } from './ToolbarSwipe.ts'

const displays = ['a', 'b', 'c'].map((id) => ({ id, name: '', width: 16, height: 9 }))

test.each([
  ['up shows the next display', 'a', 0, -40, 'b', false],
  ['down the one before', 'b', 0, 40, 'a', false],
  ['it goes round', 'c', 0, -40, 'a', false],
  ['a short way does nothing', 'a', 0, -30, undefined, false],
  ['nor does a slanting one', 'a', 30, -40, undefined, false],
  ['a tap is left to the button', 'a', 3, -7, undefined, true],
])('%s', (_, from, x, y, next, takesClick) => {
  const swipe = new ToolbarSwipe()
  swipe.start(1, from)
  swipe.move(1, { x, y })
  const step = swipe.end(1, { x, y }, from)
  // Without a step there is no display to look for, and undefined is compared as it is.
  expect(step && displayBeside(displays, from, step)?.id).toBe(next)
  expect(swipe.takesClick).toBe(takesClick)
})

test('a second finger, and a display that changed meanwhile, end it', () => {
  const swipe = new ToolbarSwipe()
  swipe.start(1, 'a')
  expect(swipe.end(1, { x: 0, y: -40 }, 'b')).toBeUndefined()
  swipe.start(1, 'a')
  // Another id while the first finger is down clears the swipe, so the end of finger 1 finds
  // nothing.
  swipe.start(2, 'a')
  expect(swipe.end(1, { x: 0, y: -40 }, 'a')).toBeUndefined()
  expect(swipe.takesClick).toBe(false)
  expect(displayBeside(displays.slice(0, 1), 'a', 1)).toBeUndefined()
})

test('a mouse that was let go beside the toolbar can click again', () => {
  const swipe = new ToolbarSwipe()
  swipe.start(1, 'a')
  // The same id again is a fresh start, not a second finger.
  swipe.start(1, 'a')
  expect(swipe.takesClick).toBe(true)
})
