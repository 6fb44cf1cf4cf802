import { expect, test } from 'vitest'
import { formatFieldValue, parseDateTime } from './fieldDates.ts'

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
