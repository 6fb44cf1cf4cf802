/*
 * Pins the wording of change times in both languages against a fixed now, so that the results
 * don't hang on the day of the run.
 */
import { afterEach, expect, test } from 'vitest'
import { currentLocale, setLocale } from '#i18n/locale.ts'
import { cloudRelativeTime } from './cloudRelativeTime.ts'

/**
 * The locale outlives a single test, so the one found at the start is put back.
 */
const before = currentLocale()
afterEach(() => setLocale(before))

const now = new Date(2026, 11, 24, 9, 5).getTime()

// Calendar days count, not hours: 17 December 10:00 is 6 days and 23 hours back, yet already gets
// a date.
test.each([
  ['never', undefined, '', ''],
  ['today', new Date(2026, 11, 24, 0, 7), '00:07', '00:07'],
  ['later than now, by another clock', new Date(2026, 11, 25, 8), '08:00', '08:00'],
  [
    'yesterday, though less than a day ago',
    new Date(2026, 11, 23, 23, 59),
    '昨天 23:59',
    /^(Yesterday|昨天) 23:59$/,
  ],
  ['six days ago', new Date(2026, 11, 18, 23, 30), '周五 23:30', 'Fri 23:30'],
  ['a week ago', new Date(2026, 11, 17, 10), '12月17日', '12/17'],
  ['last year', new Date(2025, 11, 31, 10), '2025/12/31', '2025/12/31'],
])('%s', (_, time, chinese, english) => {
  setLocale('zh')
  expect(cloudRelativeTime(time?.getTime(), now)).toBe(chinese)
  setLocale('en')
  expect(cloudRelativeTime(time?.getTime(), now)).toMatch(english)
})
