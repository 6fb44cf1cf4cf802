/*
 * Checks the pure helpers behind the usage view: naming of rows, validation of a report, and the
 * day and month ranges cut from a history. Dates are fixed strings, so no result depends on the
 * clock.
 */
import { expect, test } from 'vitest'
import { isUsageReport, markMeteredService, monthUsage, usageDays, usageMonths } from './usage.ts'

const row = (model: string) => ({ model, credits: 1, tokens: 2 })

test('metered services are named and marked', () => {
  expect(markMeteredService(row('el_tts'))).toEqual({ ...row('语音朗读'), service: true })
  expect(markMeteredService(row('语音朗读'))).toEqual({ ...row('语音朗读'), service: true })
  // Names sit in a Map, so a model called like an inherited object property finds no entry and the
  // row comes back unchanged.
  expect(markMeteredService(row('constructor'))).toEqual(row('constructor'))
})

test('a report needs its three totals', () => {
  const totals = { credits: 0, tokens: 0 }
  expect(isUsageReport({ today: totals, week: totals, month: totals })).toBe(true)
  expect(isUsageReport({ today: totals, week: totals, month: { credits: 1 } })).toBe(false)
})

test('days go back ten weeks at most', () => {
  const days = usageDays('2020-01-01', '2025-06-30')
  // 71 entries are today plus 70 days back, and 70 days before 30 June is 21 April.
  expect([days.length, days[0], days.at(-1)]).toEqual([71, '2025-06-30', '2025-04-21'])
  expect(usageDays('2025-06-29', '2025-06-30')).toEqual(['2025-06-30', '2025-06-29'])
  expect(usageDays('2025-06-29', 'today')).toEqual([])
})

const history = (from: string, today: string) => ({
  from,
  today,
  weekStart: today,
  days: ['2024-02-28', '2024-03-01', '2025-03-09', '2025-03-11'].map((day) => ({
    day,
    credits: 2,
    tokens: 3,
    models: [],
  })),
})

test('a month is offered when the history covers its first day', () => {
  expect(usageMonths(history('2025-02-15', '2025-03-10'))).toEqual(['2025-03'])
  // Months of the previous year are left out even though the history reaches back to November.
  expect(usageMonths(history('2024-11-01', '2025-03-10'))).toEqual(['2025-03', '2025-02', '2025-01'])
  expect(usageMonths(undefined)).toEqual([])
})

test('the current month ends today, a past one with its last day', () => {
  const all = history('2024-01-01', '2025-03-10')
  // The row of 11 March lies after today, so only 9 March counts towards the totals.
  expect(monthUsage(all, '2025-03')).toMatchObject({
    start: '2025-03-01',
    end: '2025-03-10',
    totals: { credits: 2, tokens: 3 },
  })
  expect(monthUsage(all, '2024-02')).toMatchObject({ end: '2024-02-29', days: [{ day: '2024-02-28' }] })
})
