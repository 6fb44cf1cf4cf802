/*
 * Drives the polling with a manual clock, a switchable visibility and a hand-made "seen" event.
 * Runs stay open until `finish()` is called, which lets the tests act in the middle of one. They
 * count runs and pending timers to show when the pause starts and what ends the polling.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { Listeners } from '../Listeners.ts'
import { VisiblePolling } from './VisiblePolling.ts'

function begin() {
  const clock = new ManualClock()
  let finish = () => {}
  const run = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  const isHidden = vi.fn(() => false)
  const seen = new Listeners()
  const polling = new VisiblePolling(run, 1000, { clock, isHidden, onSeen: seen.add })
  polling.start()
  // Wrapped, because each run puts a new resolver into `finish`; handing out the variable itself
  // would fix the initial empty function.
  return { clock, isHidden, polling, run, seen, finish: () => finish() }
}

test('each run begins so long after the last one has ended, also when that was asked for or has failed', async () => {
  const { clock, finish, polling, run } = begin()
  await clock.advance(5000)
  void polling.look()
  expect(run).toHaveBeenCalledTimes(1)
  finish()
  await clock.advance(999)
  expect(run).toHaveBeenCalledTimes(1)
  run.mockRejectedValueOnce(new Error('no network'))
  // This look comes 1 ms before the timer is due and replaces it, so the full 1000 ms count anew
  // from its failure.
  await polling.look()
  await clock.advance(999)
  expect(run).toHaveBeenCalledTimes(2)
  await clock.advance(1)
  expect(run).toHaveBeenCalledTimes(3)
})

test.each([
  ['whoever leaves', true],
  ['whoever looks away', false],
])('%s during a run is left alone after it, until the return', async (_, isLeaving) => {
  const { clock, finish, isHidden, polling, run, seen } = begin()
  isHidden.mockReturnValue(!isLeaving)
  if (isLeaving) polling.stop()
  finish()
  await settled()
  // Looking away still leaves one timer. When it fires, the look finds the page hidden and sets no
  // other, so nothing is pending later.
  expect(clock.pending).toBe(isLeaving ? 0 : 1)
  polling.setInterval(10)
  await clock.advance(60_000)
  expect([run.mock.calls.length, clock.pending]).toEqual([1, 0])
  isHidden.mockReturnValue(false)
  seen.tell()
  expect(run).toHaveBeenCalledTimes(isLeaving ? 1 : 2)
})
