/*
 * Checks the label around its thresholds, with a translator that returns its text unchanged.
 */
import { expect, test } from 'vitest'
import { memoryAgeLabel } from './memoryAgeLabel.ts'

/**
 * Months count from 0, so this is 24 December and 30 days earlier is 24 November. Noon keeps that
 * day even if the clocks shift by an hour.
 */
const now = new Date(2026, 11, 24, 12).getTime()

test.each([
  ['less than a minute', 59, '刚刚'],
  ['a minute', 60, '1 分钟前'],
  ['almost an hour', 3599, '59 分钟前'],
  ['an hour', 3600, '1 小时前'],
  ['almost a day', 86_399, '23 小时前'],
  ['almost a month', 30 * 86_400 - 1, '29 天前'],
  ['a month', 30 * 86_400, '2026/11/24'],
])('%s', (_, seconds, label) => {
  expect(memoryAgeLabel(now - seconds * 1000, now, (text) => text)).toBe(label)
})

test('nothing is said of an unknown time', () => {
  expect(memoryAgeLabel(undefined, now, (text) => text)).toBe('')
})
