/*
 * Pins down what usageView shows for a choice, how unclassified finds the remainder and what
 * readUsage leaves out. A table of choices runs against one report with a history; further tests
 * take the bars, a report without a history, decimals and broken input. Most expectations on views
 * use toMatchObject, which compares only the keys that are named.
 */
import { expect, test } from 'vitest'
import type { UsageReport } from '#shared/models/usage.ts'
import { readUsage } from './readUsage.ts'
import { type UsageChoice, unclassified, usageView } from './usageView.ts'

const spent = (credits: number, tokens = 0) => ({ credits, tokens })
const day = (name: string, credits: number) => ({
  day: name,
  ...spent(credits),
  models: [{ model: 'A', ...spent(credits) }],
})

/**
 * Has no history of its own; the tests that need one spread it in. The month's rows explain 10 of
 * its 20 credits and 45 of its 50 tokens.
 */
const report: UsageReport = {
  today: spent(3),
  week: spent(10),
  month: spent(20, 50),
  byModel: {
    today: [],
    week: [],
    month: [
      { model: 'A', ...spent(9, 30) },
      { model: 'web_search', ...spent(1, 15) },
    ],
  },
}
/**
 * Newest first, and across the end of a month. Today has 3 credits, the week 3 + 7 = 10 and June 3
 * + 7 + 10 = 20, in line with the report's totals; 31 May belongs to none of them.
 */
const history = {
  from: '2026-05-20',
  today: '2026-06-10',
  weekStart: '2026-06-08',
  days: [day('2026-06-10', 3), day('2026-06-08', 7), day('2026-06-01', 10), day('2026-05-31', 4)],
}

// Each entry holds a title, the choice and the part of the view that must match. In the last one
// 19 May is the day before the history begins; neither it nor May is accepted, so the view falls
// back to today's 3 credits.
test.each<[string, UsageChoice, object]>([
  [
    'today by model',
    { period: 'today' },
    { span: { from: '2026-06-10', to: '2026-06-10' }, totals: spent(3), rows: [{ model: 'A' }] },
  ],
  [
    'a week by day',
    { period: 'week' },
    { span: { from: '2026-06-08', to: '2026-06-10' }, totals: spent(10), days: history.days.slice(0, 2) },
  ],
  ['a month by day', { period: 'month' }, { span: { from: '2026-06-01' }, days: history.days.slice(0, 3) }],
  ['a month of choice', { period: 'today', month: '2026-06' }, { month: '2026-06', totals: spent(20) }],
  [
    'a day of choice',
    { period: 'month', date: '2026-06-08' },
    { span: { from: '2026-06-08', to: '2026-06-08' }, totals: { credits: 7 }, rows: [{ credits: 7 }] },
  ],
  ['a day without records', { period: 'week', date: '2026-06-05' }, { totals: spent(0), rows: [] }],
  [
    'nothing that isn’t offered',
    { period: 'today', month: '2026-05', date: '2026-05-19' },
    { month: undefined, date: undefined, totals: spent(3) },
  ],
])('it shows %s', (_, choice, shown) =>
  expect(usageView({ ...report, history }, choice)).toMatchObject(shown),
)

test('bars go on to the end of the week or month, the days to come without a figure', () => {
  const bars = (choice: UsageChoice) =>
    usageView({ ...report, history }, choice).bars?.map(({ credits }) => credits)
  // The week runs from 8 to 14 June. The 9th has passed without a record and counts 0, while the
  // four days after today are undefined.
  expect(bars({ period: 'week' })).toEqual([7, 0, 3, undefined, undefined, undefined, undefined])
  expect(bars({ period: 'month' })).toHaveLength(30)
  expect(bars({ period: 'today' })).toBeUndefined()
})

test('an older relay knows the period only, and counts tokens that no model has used', () => {
  const view = usageView(report, { period: 'month', month: '2026-06' })
  // The service's 15 tokens are taken off the month's 50, which leaves 35, while the credits stay
  // at 20. Its row keeps its own count but gets a name to show and the service mark.
  expect(view).toEqual({
    months: [],
    dates: [],
    totals: spent(20, 35),
    rows: [report.byModel!.month[0], { model: '网页搜索', service: true, ...spent(1, 15) }],
  })
  // Undefined and not an empty list, which is how the page tells a missing breakdown from a period
  // without spending.
  expect(usageView({ ...report, byModel: undefined }, { period: 'month' }).rows).toBeUndefined()
})

test('what the rows don’t explain is left over, to the last decimal', () => {
  const rows = [0.1, 0.2].map((credits) => ({ model: 'A', ...spent(credits, 5) }))
  // In floating point 0.1 + 0.2 comes to slightly more than 0.3; that difference mustn't turn up
  // as a remainder.
  expect(unclassified(spent(0.3, 10), rows)).toBeUndefined()
  // The credits left must be exactly 0.1, and the rows' 10 tokens against a total of 8 leave 0,
  // not -2.
  expect(unclassified(spent(0.4, 8), rows)).toEqual(spent(0.1, 0))
  expect(unclassified(spent(0.2, 8), rows)).toBeUndefined()
  // A service's tokens explain nothing of the total, so all 4 are left over despite its 99.
  const service = { model: 'S', service: true as const, ...spent(0, 99) }
  expect(unclassified(spent(0, 4), [service])).toEqual(spent(0, 4))
})

test('broken details of a report are left out', () => {
  // The null entry is dropped, the text '1' is read as 0 credits, the missing week becomes an
  // empty list, and a history without its dates disappears.
  const broken = { ...report, byModel: { today: [null, { model: 'A', credits: '1' }] }, history: { days: 1 } }
  expect(readUsage(broken as unknown as UsageReport)).toMatchObject({
    byModel: { today: [{ model: 'A', credits: 0 }], week: [] },
  })
  expect(readUsage(broken as unknown as UsageReport)).not.toHaveProperty('history')
})
