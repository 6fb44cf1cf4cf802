/*
 * Checks which time each session counts as last viewed at, with a clock that stands at 10,000
 * unless a test passes times itself. Calling `open` again builds new views over the same storage,
 * as the next start would, so their answers can only come from what was written there.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { SessionViews } from './SessionViews.ts'

/**
 * Has to equal the key that SessionViews.ts reads, or the seeded texts would never be found.
 */
const key = 'pemberlo.sessionViews.v1'

function setUp(stored?: string) {
  const clock = { time: 10_000, now: () => clock.time }
  const storage = memoryKeyValue(stored === undefined ? {} : { [key]: stored })
  const open = () => new SessionViews(storage, clock)
  return { clock, storage, open, views: open() }
}

test('a mark never moves back, and the next start finds it', () => {
  const { views, open } = setUp()
  expect(views.lastViewedAt('a')).toBe(10_000)
  expect([views.markSessionViewed('a', 20_000), views.markSessionViewed('a', 15_000)]).toEqual([true, false])
  expect(views.markSessionViewed('', 20_000)).toBe(false)
  expect([open().lastViewedAt('a'), open().lastViewedAt('b')]).toEqual([20_000, 10_000])
})

test.each(['{', 'null', '{"epoch":"1","byId":{}}', '{"epoch":1}'])(
  'what was stored as %s counts as nothing: all sessions were seen just now',
  (stored) => {
    const { views, storage } = setUp(stored)
    expect(views.lastViewedAt('a')).toBe(10_000)
    expect(storage.get(key)).toBe('{"epoch":10000,"byId":{}}')
  },
)

test('of too many sessions the half that was seen last stays; the others weren’t seen any earlier', () => {
  const { views } = setUp()
  // One more than the limit of 500, so only the newest 250 stay, s252 to s501. The epoch rises to
  // the time of s251, the latest one dropped, and s1 now answers 20,251 as well.
  for (let n = 1; n <= 501; n++) views.markSessionViewed(`s${n}`, 20_000 + n)
  expect(views.snapshot().byId.size).toBe(250)
  expect([views.lastViewedAt('s252'), views.lastViewedAt('s251'), views.lastViewedAt('s1')]).toEqual([
    20_252, 20_251, 20_251,
  ])
})

test('what ended while a session was open was seen, even by a clock that is ahead', () => {
  const { views } = setUp()
  expect(views.settleLeftSession('a', 30_000)).toBe(false)
  views.markSessionLeft('a')
  // Leaving marks 10,000, and settling raises that to the larger of 10,000 and 30,000. The second
  // call finds the id no longer among those left, so 40,000 changes nothing.
  expect([views.settleLeftSession('a', 30_000), views.settleLeftSession('a', 40_000)]).toEqual([true, false])
  expect(views.lastViewedAt('a')).toBe(30_000)
  views.markSessionLeft('b')
  // A time of 0 marks nothing but still uses up the one settling, so 50,000 comes too late.
  expect([views.settleLeftSession('b', 0), views.settleLeftSession('b', 50_000)]).toEqual([false, false])
})
