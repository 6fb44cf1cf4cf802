/*
 * Drives the scheduler with a clock moved by hand. The shared `run` stays open until a test calls
 * its entry in `finish`, so the length of that list tells how many runs have started. With
 * `random` fixed at 0.5, the default jitter of 1000 ms is a wait of exactly 500 ms.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { refreshScheduler } from './refreshScheduler.ts'

let clock: ManualClock
let finish: (() => void)[]
let scheduler: ReturnType<typeof refreshScheduler>

beforeEach(() => {
  clock = new ManualClock()
  finish = []
  const run = () => new Promise<void>((resolve) => finish.push(resolve))
  scheduler = refreshScheduler({ run, random: () => 0.5, clock })
})

test('notices come together in one run after part of the jitter', async () => {
  scheduler.notify()
  scheduler.notify()
  await clock.advance(499)
  expect(finish).toHaveLength(0)
  await clock.advance(1)
  expect(finish).toHaveLength(1)
})

test('notices during a run bring exactly one more', async () => {
  scheduler.reconcile()
  scheduler.notify()
  scheduler.notify()
  await clock.advance(5000)
  expect(finish).toHaveLength(1)
  // Only the end of this run schedules the next, which then waits out a jitter of its own.
  finish[0]!()
  await clock.advance(500)
  expect(finish).toHaveLength(2)
  finish[1]!()
  await clock.advance(5000)
  expect(finish).toHaveLength(2)
})

test('reconciling keeps a minute between runs unless forced', async () => {
  scheduler.reconcile()
  finish[0]!()
  // One millisecond short of the minimum gap, so the unforced call starts nothing.
  await clock.advance(59_999)
  scheduler.reconcile()
  expect(finish).toHaveLength(1)
  scheduler.reconcile(true)
  expect(finish).toHaveLength(2)
  // Unforced during a run, it leaves no wish for another.
  scheduler.reconcile()
  finish[1]!()
  await clock.advance(60_000)
  expect(finish).toHaveLength(2)
  scheduler.reconcile()
  expect(finish).toHaveLength(3)
})

test('a failed run ends like any other', async () => {
  let runs = 0
  const failing = refreshScheduler({
    run: () => {
      runs++
      throw new Error('no link')
    },
    clock,
  })
  failing.reconcile()
  await clock.advance(0)
  failing.reconcile(true)
  expect(runs).toBe(2)
})

test('nothing starts after disposal', async () => {
  scheduler.reconcile()
  scheduler.notify()
  scheduler.dispose()
  // The notice before disposal must not come up again when this run ends.
  finish[0]!()
  scheduler.notify()
  scheduler.reconcile(true)
  await clock.advance(120_000)
  expect(finish).toHaveLength(1)
})
