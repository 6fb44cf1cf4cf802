/*
 * Pins down the arithmetic of working days, weeks and stretches of time, and the texts made for
 * punches and CSV cells, using fixed values without a page or relay.
 */
import { expect, test } from 'vitest'
import { attendanceCsvCell } from '../kit/attendanceCsvCell.ts'
import {
  attendanceMinuteOf,
  attendanceRuleMinute,
  mergeMinuteIntervals,
  minutesToHours,
  roundHours,
  weekDaysOf,
} from './attendanceDay.ts'
import { attendanceCsvTime, inOutText, punchTimeText } from './punchTexts.ts'

/** A time of 6 May 2024 in China. */
const inChina = (hours: number, minutes: number) => Date.UTC(2024, 4, 6, hours - 8, minutes)

// The working day turns over at 4:00, so earlier hours count on from the day before: 1:30 is 25 ×
// 60 + 30 = 1530.
test.each([
  [1, 30, 1530],
  [4, 0, 240],
  [3, 59, 1679],
])('%d:%d is minute %d of the working day', (hours, minutes, minute) =>
  expect(attendanceMinuteOf(inChina(hours, minutes))).toBe(minute),
)

test('rules and moments out of range are refused', () => {
  // Rule times shift likewise: 00:15 is 24 × 60 + 15 = 1455.
  expect(attendanceRuleMinute('00:15')).toBe(1455)
  for (const text of ['24:00', '7:30', '']) {
    expect(() => attendanceRuleMinute(text)).toThrow(new RangeError('Invalid attendance rule time'))
  }
  for (const time of [Number.NaN, Date.UTC(10_000, 0)]) {
    expect(() => attendanceMinuteOf(time)).toThrow(new RangeError('Invalid attendance timestamp'))
  }
})

// Weeks run from Monday to Sunday, across a new year too; text that is no date gives an empty
// week.
test.each([
  ['2025-01-01', '2024-12-30', '2025-01-05'],
  ['2024-05-12', '2024-05-06', '2024-05-12'],
  ['soon', undefined, undefined],
])('the week of %s goes from %s to %s', (day, monday, sunday) => {
  const week = weekDaysOf(day)
  expect([week[0], week[6]]).toEqual([monday, sunday])
})

test('stretches that touch are one', () => {
  const stretch = (startMinute: number, endMinute: number) => ({ startMinute, endMinute })
  // The input is unsorted on purpose: 550–560 lies within 540–600, which touches 600–660, while
  // 700–710 stays apart.
  expect(
    mergeMinuteIntervals([stretch(700, 710), stretch(600, 660), stretch(540, 600), stretch(550, 560)]),
  ).toEqual([stretch(540, 660), stretch(700, 710)])
  // 1.005 rounds to 1 because its binary value lies just below it.
  expect([minutesToHours(100), roundHours(1.005), roundHours(7.456), roundHours(undefined)]).toEqual([
    1.67,
    1,
    7.46,
    '',
  ])
})

// An apostrophe keeps spreadsheets from reading text as a formula, even behind spaces; the number
// -5 needs none.
test.each([
  ['-5', `"'-5"`],
  ['  =A1', `"'  =A1"`],
  ['\tx', `"'\tx"`],
  ['a "b"', '"a ""b"""'],
  [-5, '"-5"'],
  ['正常', '"正常"'],
])('the cell of %j is %s', (value, cell) => expect(attendanceCsvCell(value)).toBe(cell))

test('a table has no endless numbers', () => {
  expect(() => attendanceCsvCell(Number.POSITIVE_INFINITY)).toThrow(
    new RangeError('Invalid attendance CSV number'),
  )
  expect(() => attendanceCsvTime(Number.NaN)).toThrow(new RangeError('Invalid attendance CSV timestamp'))
})

// A lone punch out has no label; labels appear once both are there.
test.each([
  [{}, ''],
  [{ out: { at: inChina(18, 0) } }, '2024-05-06 18:00'],
  [
    { in: { at: inChina(9, 5) }, out: { at: inChina(18, 0) } },
    '上班:2024-05-06 09:05；下班:2024-05-06 18:00',
  ],
])('a day with %j reads "%s"', (day, text) =>
  expect(inOutText(day, (word) => word, punchTimeText)).toBe(text),
)
