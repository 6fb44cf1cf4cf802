/*
 * Checks both ways to a flood, many messages without a turn in between and few that take long to
 * read, on a clock that is moved by hand.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Flood } from './Flood.ts'

/** A page whose messages each take so long to read. */
function talker(readingMs = 0) {
  const clock = new ManualClock()
  const drowning = vi.fn()
  let passed = 0
  // Time can pass here without the manual clock running its timers. That is how a turn that
  // doesn't come is played.
  const now = () => clock.now() + passed
  const flood = new Flood(drowning, clock, { now })
  const message = {
    get data() {
      passed += readingMs
      return 'x'
    },
  }
  const talk = (times: number) => {
    for (let left = times; left > 0; left--) flood.heard(message)
  }
  return { clock, drowning, talk, wait: (ms: number) => (passed += ms) }
}

test('a lot at once is no harm, but it is when nothing else gets its turn', async () => {
  const { clock, drowning, talk, wait } = talker()
  talk(30_000)
  await clock.advance(2000)
  talk(30_000)
  expect(drowning).not.toHaveBeenCalled()
  // The second burst began a wait for a turn that hasn't come. One more message makes 30001, above
  // 200, after 1001 ms, above 1000.
  wait(1001)
  talk(1)
  expect(drowning).toHaveBeenCalled()
})

test.each([
  ['five long ones a second are too much', 200, 100, true],
  ['one now and then is not', 3000, 100, false],
])('%s', async (_, everyMs, readingMs, isFlood) => {
  const { clock, drowning, talk } = talker(readingMs)
  for (let message = 0; message < 20; message++) {
    // Every 200 ms, the eleventh message starts 3000 ms after the first and brings the reading to
    // 1100 ms, above the 1000 allowed. Every 3000 ms, at most two share a span, which makes 200
    // ms.
    talk(1)
    await clock.advance(everyMs)
  }
  expect(drowning.mock.calls.length > 0).toBe(isFlood)
})
