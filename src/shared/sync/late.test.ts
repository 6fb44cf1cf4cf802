/*
 * Lets a manual clock run through the delays of LateList, with a fake list that shows things some
 * seconds after they are told, and checks how long it goes on looking.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { LateList } from './late.ts'

test('of two things told shortly after each other a late list brings both, and then rests', async () => {
  const clock = new ManualClock()
  const start = clock.now()
  const [load, shown] = [vi.fn(), { count: 0 }]
  // Both things show 3000 ms after they were told: the first from 3000 on, the second from 5000.
  load.mockImplementation(async () => {
    shown.count = [0, 2000].filter((toldAt) => clock.now() - start >= toldAt + 3000).length
  })
  const list = new LateList(clock, load, () => shown.count)
  list.hear(true)
  await clock.advance(2000)
  list.hear(true)
  await clock.advance(10_000)
  expect(shown.count).toBe(2)
  load.mockClear()
  await clock.advance(60_000)
  expect(load).not.toHaveBeenCalled()
})

test('what the user has changed meanwhile isn’t taken for the news', async () => {
  const clock = new ManualClock()
  const start = clock.now()
  let shown: readonly string[] = []
  const isThere = () => clock.now() - start >= 3000
  const load = async () => {
    if (isThere() && !shown.includes('theirs')) shown = [...shown, 'theirs']
  }
  const list = new LateList(clock, load, () => shown)
  // This comes before the look, which reads the list anew when it starts, so 'mine' belongs to the
  // state that is compared.
  shown = ['mine']
  list.hear(true)
  await clock.advance(10_000)
  expect(shown).toEqual(['mine', 'theirs'])
})
