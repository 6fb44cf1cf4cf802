/*
 * Checks how the state of a message queue is read, which of two states wins, and when the queue
 * counts as held. The base state `paused` is varied field by field in the tables.
 */
import { expect, test } from 'vitest'
import { isQueueHeld, newerDrainState, parseQueueDrainState, parseQueueList } from './queueDrain.ts'

/**
 * Holds the three required fields and no optional one, so the expected states show exactly which
 * extras survive.
 */
const paused = { drainPaused: true, drainVersion: 2, heldByStop: false }

// A pause reason survives only while the queue is paused and not by the user's stop. A reason of
// 400 characters becomes 299 plus the ellipsis, while one of exactly 300 stays whole. Wakes are
// rounded down from 2.5 to 2, and 0 is left out like an empty epoch.
test.each([
  [
    { ...paused, pauseReason: ' a\n b ', heldWakes: 2.5, drainEpoch: 'e' },
    { ...paused, drainEpoch: 'e', heldWakes: 2, pauseReason: 'a b' },
  ],
  [
    { ...paused, heldByStop: true, pauseReason: 'a' },
    { ...paused, heldByStop: true },
  ],
  [
    { ...paused, drainPaused: false, pauseReason: 'a' },
    { ...paused, drainPaused: false },
  ],
  [
    { ...paused, pauseReason: 'x'.repeat(400) },
    { ...paused, pauseReason: `${'x'.repeat(299)}…` },
  ],
  [
    { ...paused, pauseReason: 'x'.repeat(300), heldWakes: 0, drainEpoch: '' },
    { ...paused, pauseReason: 'x'.repeat(300) },
  ],
  [{ ...paused, drainVersion: '2' }, undefined],
  [{ drainVersion: 2 }, undefined],
  [[paused], undefined],
])('%j', (reply, state) => {
  // The strict comparison matters: with `toEqual`, a key left behind with the value undefined
  // would go unnoticed.
  expect(parseQueueDrainState(reply)).toStrictEqual(state)
})

test.each([
  [['a'], { items: ['a'] }],
  [
    { items: ['a'], ...paused },
    { items: ['a'], state: paused },
  ],
  [{ items: 'a' }, { items: [] }],
  [undefined, { items: [] }],
])('the queue %j', (reply, list) => expect(parseQueueList(reply)).toStrictEqual(list))

const state = (drainVersion: number, drainEpoch?: string) => ({ ...paused, drainVersion, drainEpoch })

// A lower version wins only across two known, different epochs. If one side lacks its epoch, the
// versions decide: 9 against 9 takes the next state, 9 against 8 keeps the current one.
test.each([
  [undefined, state(1), 'next'],
  [state(9, 'A'), state(1, 'B'), 'next'],
  [state(9, 'A'), state(8, 'A'), 'current'],
  [state(9, 'A'), state(9), 'next'],
  [state(9, 'A'), state(8), 'current'],
])('of %j and %j the %s one stays', (current, next, kept) =>
  expect(newerDrainState(current, next)).toBe(kept === 'next' ? next : current),
)

test.each([
  [{ localHeld: true, localCount: 1 }, true],
  [{ localHeld: true, localCount: 0 }, false],
  [{ localHeld: false, localCount: 1, host: paused }, true],
  [{ localHeld: false, localCount: 1, host: { ...paused, drainPaused: false } }, false],
])('whether %j holds the queue', (given, isHeld) => expect(isQueueHeld(given)).toBe(isHeld))
