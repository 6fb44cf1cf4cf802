/*
 * Drives a `TailKeeper` without a page: a plain object stands for the scrolling box, and its clock
 * is set by hand. A test changes the box as a browser would, tells the keeper of it and looks at
 * the distance to the tail. The keeper's callbacks and the test share that one object.
 */
import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { TailKeeper } from './tailKeeper.ts'

/** A thread of 2000 px in a box of 600; `stuck` is what the chat page believes. */
function thread(distanceToTail: number, stuck = distanceToTail < 80) {
  const it = {
    stuck,
    mayAdjust: true,
    time: 0,
    announced: 0,
    box: { top: 1400 - distanceToTail, height: 600, width: 390, content: 2000 },
  }
  // Like a browser, it keeps the top within what can be scrolled: up to 1400 at a height of 600,
  // up to 1700 at 300.
  const clamp = (top: number) => Math.min(Math.max(0, top), it.box.content - it.box.height)
  const keeper = new TailKeeper({
    // A copy, because `change` alters the box in place and would alter an earlier measurement with
    // it.
    measure: () => ({ ...it.box }),
    scrollTo: (top) => {
      it.box.top = clamp(top)
    },
    now: () => it.time,
    shouldFollow: () => it.stuck,
    followTail: () => {
      it.box.top = clamp(Number.POSITIVE_INFINITY)
      it.stuck = true
    },
    canAdjust: () => it.mayAdjust,
    onProgrammaticScroll: () => {
      it.announced++
    },
  })
  const change = (box: Partial<typeof it.box>) => {
    Object.assign(it.box, box)
    it.box.top = clamp(it.box.top)
  }
  const tail = () => it.box.content - it.box.height - it.box.top
  return { it, keeper, change, tail }
}

test('at its tail the thread stays there while the keyboard opens', () => {
  const { it, keeper, change, tail } = thread(0)
  change({ height: 300 })
  keeper.resized()
  expect(tail()).toBe(0)
  expect(it.announced).toBe(1)
})

test('further up its lower edge stays where it was, step by step', () => {
  const { keeper, change, tail } = thread(500)
  for (const height of [500, 380, 300, 600]) {
    change({ height })
    keeper.resized()
    // To leave 500 px below, the top goes from 900 to 1000, 1120 and 1200 and at last back to 900.
    expect(tail()).toBe(500)
  }
})

test.each([
  ['60 px from its tail it goes there', 60, {}, 0],
  ['100 px away it stays', 100, {}, 100],
  ['a keyboard that came first does not count as distance', 60, { height: 300 }, 0],
])('when the composer is entered: %s', (_, distance, box, expected) => {
  const { keeper, change, tail } = thread(distance, false)
  // With a height of 300 the distance reads 360, though it was 60 before the box shrank. The 60
  // has to decide.
  change(box)
  keeper.composerEntered()
  expect(tail()).toBe(expected)
})

test.each([
  ['the width changed', { height: 300, width: 800 }, true],
  ['the box was hidden', { height: 0, width: 0 }, true],
  ['the page forbids it', { height: 300 }, false],
])('nothing moves when %s', (_, box, mayAdjust) => {
  const { it, keeper, change } = thread(500)
  it.mayAdjust = mayAdjust
  change(box)
  keeper.resized()
  expect([it.box.top, it.announced]).toEqual([900, 0])
})

test('while the user drags nothing moves; back at the tail the thread follows again', async () => {
  const { it, keeper, change, tail } = thread(0)
  keeper.userMoves('touch')
  it.stuck = false
  change({ top: 1000, height: 300 })
  keeper.resized()
  expect([it.box.top, it.announced]).toEqual([1000, 0])

  change({ top: 1700 })
  it.stuck = true
  keeper.released('touch')
  await settled()
  // The tail moves from 1700 to 1740, so a thread that didn't follow would be 40 px short.
  change({ height: 260 })
  keeper.resized()
  expect(tail()).toBe(0)
})

test('a wheel holds the thread for 600 ms, and growth at the tail ends the scrolling', () => {
  const { it, keeper, change, tail } = thread(0)
  keeper.userMoves('wheel')
  // Exactly 600 ms later the wheel still holds: the top stays at 1400 and 300 px are left below.
  it.time = 600
  change({ height: 300 })
  keeper.resized()
  expect(tail()).toBe(300)

  // 1800 is the tail of the grown content. Being told of a scroll there ends the hold, though the
  // clock still stands at 600.
  change({ content: 2100, top: 1800 })
  keeper.scrolled()
  change({ height: 200 })
  keeper.resized()
  expect(tail()).toBe(0)
})
