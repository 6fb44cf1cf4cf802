/*
 * Checks when Retry calls its action again, on a clock moved by hand. The action mostly reports
 * another failure at once, which makes the pauses grow from 2 to 15 seconds; clearing the mock
 * then counts the calls of the next step alone.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Retry } from './Retry.ts'

test('after a long outage a line that is back is tried at once, and soon again if that was too early', async () => {
  const clock = new ManualClock()
  const line = new Listeners()
  const attempt = vi.fn(() => retry.failed())
  const retry = new Retry(attempt, { clock, onLinkRestored: line.add })
  retry.failed()
  await clock.advance(600_000)
  attempt.mockClear()
  line.tell()
  expect(attempt).toHaveBeenCalledTimes(1)
  await clock.advance(2000)
  expect(attempt).toHaveBeenCalledTimes(2)

  // This time it comes back in the middle of a try.
  await clock.advance(600_000)
  // From here a try reports nothing, like one still under way. The pending one runs within the 60
  // seconds and leaves no timer, so the restored line starts no second try but resets the pauses:
  // the failure after it waits 2 seconds.
  attempt.mockClear().mockImplementation(() => {})
  await clock.advance(60_000)
  line.tell()
  expect(attempt).toHaveBeenCalledTimes(1)
  retry.failed()
  await clock.advance(2000)
  expect(attempt).toHaveBeenCalledTimes(2)

  retry.end()
  line.tell()
  expect(attempt).toHaveBeenCalledTimes(2)
})

test('a relay that was away for long, on a line that was there all the time, is soon tried again', async () => {
  const clock = new ManualClock()
  const attempt = vi.fn(() => retry.failed())
  // This line never reports a return, so the timer alone must bring the next try.
  const retry = new Retry(attempt, { clock, onLinkRestored: () => () => {} })
  retry.failed()
  await clock.advance(600_000)
  attempt.mockClear()
  // Tries fall at 2, 6 and 14 seconds and then every 15, the last at 599; the one at 614 is
  // counted here.
  await clock.advance(15_000)
  expect(attempt).toHaveBeenCalledTimes(1)
})
