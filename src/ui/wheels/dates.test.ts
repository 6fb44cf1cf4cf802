/*
 * Checks the rows of the day wheels and the written values against a fixed evening, which is
 * passed in where the functions would otherwise take the present moment. Translators are plain
 * functions from text to text. Tests about clock changes set TZ before they build their dates, and
 * the hook after each test takes it back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  dateTimeValue,
  dayKeyIn,
  dueLabel,
  monthValue,
  pickerDateList,
  upcomingDateList,
  withDay,
} from './dates.ts'

const chinese = (text: string) => text
const english = (text: string) =>
  ({ 今天: 'Today', 明天: 'Tomorrow', 昨天: 'Yesterday', 周四: 'Thu' })[text] ?? text
/**
 * Months count from 0, so this is 9 June. At 23:30 a distance measured from the hour instead of
 * from midnight would misname the neighbouring days.
 */
const today = new Date(2026, 5, 9, 23, 30)

afterEach(() => vi.unstubAllEnvs())

test('the coming days: a year from today, only the weekday translated', () => {
  const rows = upcomingDateList(english, today)
  expect(rows).toHaveLength(366)
  expect(rows.slice(0, 3)).toEqual([
    { key: '2026-06-09', label: 'Today' },
    { key: '2026-06-10', label: 'Tomorrow' },
    { key: '2026-06-11', label: '6月11日 Thu' },
  ])
  expect(rows.at(-1)?.key).toBe('2027-06-09')
})

test('the days of a form reach back as well and keep a far value in its place', () => {
  const rows = pickerDateList(chinese, undefined, today)
  expect(rows).toHaveLength(731)
  // Row 0 lies 365 days back, so today has index 365, with its neighbours at 364 and 366.
  expect(rows.slice(364, 367).map(({ label }) => label)).toEqual(['昨天', '今天', '明天'])
  expect(rows[0]).toEqual({ key: '2025-06-09', label: '2025年6月9日 周一' })
  expect(pickerDateList(chinese, '2026-06-01', today)).toHaveLength(731)
  expect(pickerDateList(chinese, '2019-01-02', today)[0]).toEqual({ key: '2019-01-02', label: '2019-01-02' })
  expect(pickerDateList(chinese, '2031-01-02', today).at(-1)?.key).toBe('2031-01-02')
})

test('a wheel that stays open overnight keeps its rows, and calls none of them what it no longer is', () => {
  const openedOn = new Date(2026, 5, 8, 23, 59)
  const names = (rows: readonly { label: string }[]) => rows.slice(0, 3).map(({ label }) => label)
  // The day of opening, 8 June, fixes which rows there are, while today, 9 June, names them: the
  // first row is now one day back.
  expect(names(upcomingDateList(chinese, today, openedOn))).toEqual(['昨天', '今天', '明天'])
  expect(names(pickerDateList(chinese, undefined, today, openedOn).slice(365))).toEqual([
    '昨天',
    '今天',
    '明天',
  ])
})

test.each(['America/New_York', 'Atlantic/Azores', 'America/Santiago', 'Asia/Beirut'])(
  'each day stands once where clocks change: %s',
  (zone) => {
    vi.stubEnv('TZ', zone)
    // Steps of 24 hours could repeat or skip a date where clocks change; counted by calendar day,
    // 365 + 1 + 365 rows have 731 different keys.
    const keys = pickerDateList(chinese, undefined, new Date(2026, 5, 9, 12)).map(({ key }) => key)
    expect(new Set(keys).size).toBe(731)
    expect(keys[365]).toBe('2026-06-09')
  },
)

// In New York 1 November 2026 has 25 hours, so 24 hours after 00:30 it is still the same date. 8
// March has 23: 24 hours after 23:30 on the 7th it is already the 9th.
test.each([
  ['America/New_York', '2026-11-01T00:30', 1, '2026-11-02'],
  ['America/New_York', '2026-11-01T00:30', 7, '2026-11-08'],
  ['America/New_York', '2026-03-07T23:30', 1, '2026-03-08'],
])('in %s, %s and so many days lead to another date: %i', (zone, now, days, key) => {
  vi.stubEnv('TZ', zone)
  expect(dayKeyIn(days, new Date(now))).toBe(key)
})

test('a day that the rows lack is added in order, without changing them', () => {
  const rows = upcomingDateList(chinese, today)
  expect(withDay(rows, '2026-06-09')).toBe(rows)
  expect(withDay(rows, '2026-05-01')[0]?.key).toBe('2026-05-01')
  expect(rows).toHaveLength(366)
})

test.each([
  ['2026-06-09T09:30', '今天 09:30'],
  ['2026-06-12T17:30', '6月12日 周五 17:30'],
  ['2026-06-08T08:00', '2026-06-08 08:00'],
])('%s reads %s', (value, label) => expect(dueLabel(value, chinese, today.getTime())).toBe(label))

test('values are written with leading zeros', () => {
  expect(dateTimeValue('2026-06-09', 9, 5, true)).toBe('2026-06-09T09:05')
  expect(dateTimeValue('2026-06-09', 9, 5, false)).toBe('2026-06-09')
  expect(monthValue(2026, 0)).toBe('2026-01')
})
