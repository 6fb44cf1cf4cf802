/*
 * Checks how form values are read as China time, shown, stored and turned into moments, and the
 * small calculations with minutes, days and stretches of time. Expected moments are written in
 * UTC, eight hours behind China, so a China day starts at 16:00 UTC of the day before.
 */
import { expect, test } from 'vitest'
import {
  chinaDayStart,
  dateFieldValue,
  fieldTimeEpoch,
  formatFieldValue,
  overlapMs,
  parseClockMinutes,
  parseDateTime,
} from './fieldDates.ts'

// With the offset -05:30, 20:00 is 01:30 UTC of the next day and 09:30 in China, so both the date
// and the year change.
test.each([
  ['2024-05-06', '2024-05-06', undefined, Date.UTC(2024, 4, 5, 16)],
  ['2024-05-06T09:30', '2024-05-06', '09:30', Date.UTC(2024, 4, 6, 1, 30)],
  ['2024-05-06 09:30:15.5', '2024-05-06', '09:30', Date.UTC(2024, 4, 6, 1, 30, 15, 500)],
  ['2024-05-06T01:00Z', '2024-05-06', '09:00', Date.UTC(2024, 4, 6, 1)],
  ['2024-12-31T20:00-05:30', '2025-01-01', '09:30', Date.UTC(2025, 0, 1, 1, 30)],
  ['2024-02-29', '2024-02-29', undefined, Date.UTC(2024, 1, 28, 16)],
])('%s in China time', (value, date, time, epoch) => {
  expect(parseDateTime(value)).toEqual(time ? { date, time, epoch } : { date, epoch })
})

// The last of the dates is valid as written, but in China it falls in the year 10000, which four
// digits can't hold.
test.each([
  ...['', '2024-5-6', '2024-05-06Z', '2024-05-06T9:30', '2024-05-06T09:30 ', '0099-01-01', '2023-02-29'],
  ...[
    '2024-13-01',
    '2024-00-10',
    '2024-04-31',
    '2024-05-06T24:00',
    '2024-05-06T09:60',
    '9999-12-31T23:00-08:00',
  ],
  ...['2024-05-06T09:30+24:00', 20240506, null],
])('%j is no date', (value) => expect(parseDateTime(value)).toBeUndefined())

test.each([
  ['datetime', '2024-05-06T09:30', '2024-05-06 09:30'],
  ['date', '2024-05-06', '2024-05-06'],
  ['text', '2024-05-06T09:30', '2024-05-06T09:30'],
  ['date', 'soon', 'soon'],
  ['number', 7.5, '7.5'],
])('a field of kind %s shows %j as %s', (kind, value, shown) =>
  expect(formatFieldValue(kind, value)).toBe(shown),
)

// The stored form drops the seconds while the moment keeps them. Asking for the end adds a day
// only where no time was given.
test.each([
  ['2024-05-06', '2024-05-06', Date.UTC(2024, 4, 5, 16), Date.UTC(2024, 4, 6, 16)],
  [
    '2024-05-06 09:30:15',
    '2024-05-06T09:30',
    Date.UTC(2024, 4, 6, 1, 30, 15),
    Date.UTC(2024, 4, 6, 1, 30, 15),
  ],
  ['soon', undefined, Number.NaN, Number.NaN],
])('%s is kept as %s', (value, kept, start, end) => {
  expect(dateFieldValue(value)).toBe(kept)
  expect([fieldTimeEpoch(value), fieldTimeEpoch(value, { end: true })]).toEqual([start, end])
})

test.each([
  ['23:59', 1439],
  ['00:00', 0],
  ['24:00', undefined],
  ['7:30', undefined],
  ['', undefined],
  [undefined, undefined],
])('%s is minute %s of the day', (text, minutes) => expect(parseClockMinutes(text)).toBe(minutes))

test('days begin at midnight in China', () => {
  const midnight = Date.UTC(2024, 4, 5, 16)
  // The last millisecond of a day still belongs to its midnight; one millisecond before midnight
  // belongs to the previous day.
  expect([midnight, midnight + 86_399_999, midnight - 1].map(chinaDayStart)).toEqual([
    midnight,
    midnight,
    midnight - 86_400_000,
  ])
})

// Stretches that only touch share nothing, and for separate ones the difference of 3 - 5 is raised
// to 0.
test.each([
  [0, 5, 3, 9, 2],
  [0, 3, 3, 9, 0],
  [5, 9, 0, 3, 0],
])('%d to %d and %d to %d share %d', (a, b, c, d, shared) => expect(overlapMs(a, b, c, d)).toBe(shared))
