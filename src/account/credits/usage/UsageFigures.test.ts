/*
 * Checks how UsageFigures settles readings that overlap, fail or belong to another relay. The fake
 * controller's requests stay open until a test answers them by index or their signal aborts them,
 * and time passes only when the manual clock is advanced.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { UsageReport } from '#shared/models/usage.ts'
import { UsageFigures } from './UsageFigures.ts'

const report = (credits: number): UsageReport => {
  const totals = { credits, tokens: 0 }
  return { today: totals, week: totals, month: totals }
}

function begin() {
  const answers: ((report: UsageReport | null) => void)[] = []
  const ctl = {
    account: 'mia',
    username: 'mia',
    base: 'https://one.example.org',
    // Looks up ctl.base on each call, so a test can move the same controller to another relay by
    // assigning it.
    httpAuth: () => ({ base: ctl.base, token: 't' }),
    fetchUsage: vi.fn(
      ({ signal }: { signal?: AbortSignal } = {}) =>
        new Promise<UsageReport | null>((resolve) => {
          answers.push(resolve)
          signal?.addEventListener('abort', () => resolve(null))
        }),
    ),
  }
  const clock = new ManualClock()
  return {
    ctl,
    clock,
    figures: new UsageFigures(ctl, clock),
    answer: (at: number, credits: number) => answers[at]!(report(credits)),
  }
}

test('the newest reading counts, and its figures outlive a failure', async () => {
  const { figures, answer, clock } = begin()
  figures.read(false)
  figures.read(true)
  answer(1, 2)
  // The second read has aborted the first request, which the fake settled with null. Neither that
  // null nor this late answer may touch the newer figures.
  answer(0, 1)
  await clock.advance(0)
  expect(figures.snapshot()).toMatchObject({ status: 'ready', overview: report(2), details: report(2) })
  figures.read(false)
  // Reaches the time limit of 15 seconds: the request is aborted, the fake resolves with null, and
  // that counts as a failure.
  await clock.advance(15_000)
  expect(figures.snapshot()).toMatchObject({ status: 'error', overview: report(2) })
  figures.read(false)
  expect(figures.snapshot()).toMatchObject({ status: 'error', isReading: true })
})

test('figures of another relay are forgotten', async () => {
  const { ctl, figures, answer, clock } = begin()
  figures.read(true)
  answer(0, 1)
  await clock.advance(0)
  ctl.base = 'https://two.example.org'
  figures.read(true)
  expect(figures.snapshot()).toMatchObject({ status: 'loading', overview: undefined, details: undefined })
})
