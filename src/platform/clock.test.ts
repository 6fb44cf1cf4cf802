/*
 * Checks on fake timers that `systemClock.after` fires neither early nor twice.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { systemClock } from './clock.ts'

afterEach(() => vi.useRealTimers())

const dayMs = 86_400_000

// Sixty days are 5,184,000,000 ms, while a single `setTimeout` holds at most 2,147,483,647.
test.each([
  ['a minute', 60_000],
  ['more days than the platform can wait for at once', 60 * dayMs],
])('%s is waited for in full, and can be called off', (_, ms) => {
  vi.useFakeTimers()
  const ring = vi.fn()
  systemClock.after(ms, ring)
  const callOff = systemClock.after(ms, () => ring('called off'))
  vi.advanceTimersByTime(ms - 1)
  callOff()
  expect(ring).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(ring).toHaveBeenCalledExactlyOnceWith()
})

// A plain `setTimeout` would take an infinite delay for zero and fire almost at once.
test('what never comes due never runs', () => {
  vi.useFakeTimers()
  const ring = vi.fn()
  systemClock.after(Number.POSITIVE_INFINITY, ring)
  vi.advanceTimersByTime(60 * dayMs)
  expect(ring).not.toHaveBeenCalled()
})
