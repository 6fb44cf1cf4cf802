/*
 * Checks how long the question of whom a notification is for is repeated. The first test moves a
 * simulated clock past the limit of fifteen seconds or stops short of it; the second lets a
 * request die by its own timeout.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type Clock, systemClock } from '#platform/clock.ts'
import { testRelay } from '../testRelay.ts'
import { isCurrentRecipient } from './currentRecipient.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['answers after a while', 503, 10_000, true],
  ['knows the renewed sign-in', 401, 1000, true],
  ['answers no more', 503, 100_000, false],
])('whom a notification is for is asked again until the relay %s', async (_, refusal, awayMs, isMine) => {
  let now = 0
  const clock: Clock = {
    ...systemClock,
    now: () => now,
    // Waiting takes no real time: the clock jumps ahead and the action runs at once.
    after(ms, action) {
      now += ms
      action()
      return () => {}
    },
  }
  const { ctl } = testRelay('ann', { 'GET /account/me': () => (now < awayMs ? refusal : { id: 'u1' }) })
  expect(await isCurrentRecipient(ctl, 'u1', clock)).toBe(isMine)
})

test('what went down with a dead line is asked again over the new one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const { ctl } = testRelay('ann', {})
  const dead = (_: string, { signal }: { signal: AbortSignal }) =>
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  const reply = new Response(JSON.stringify({ id: 'u1' }))
  vi.stubGlobal('fetch', vi.fn().mockImplementationOnce(dead).mockResolvedValue(reply))
  const isMine = isCurrentRecipient(ctl, 'u1')
  // The first request is given up after 5 s and the next goes out 1 s later, well within these 15
  // s.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await isMine).toBe(true)
})
