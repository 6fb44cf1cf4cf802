/*
 * Checks that a route survives building and parsing, that malformed ones give undefined, and where
 * clean text ends.
 */
import { expect, test } from 'vitest'
import { attendanceRoute, isCleanNoticeText, parseAttendanceRoute } from './attendanceNotice.ts'

test('a route leads to the day of an organisation', () => {
  const route = attendanceRoute('a:b 公司', '2024-02-29')
  expect(parseAttendanceRoute(route)).toEqual({ org: 'a:b 公司', day: '2024-02-29' })
  expect(() => attendanceRoute(' ', '2024-02-29')).toThrow(new RangeError('Invalid attendance destination'))
})

// The 30th of February fits the pattern but not the calendar, %20 decodes to a blank name, and %E0
// is no complete UTF-8 sequence.
test.each([
  'oa-att:a:2024-02-30',
  'oa-att:%20:2024-02-29',
  `oa-att:${'a'.repeat(201)}:2024-02-29`,
  'oa-att:%E0:2024-02-29',
  'oa-att:a:2024-02-29 ',
  undefined,
])('%j leads nowhere', (route) => expect(parseAttendanceRoute(route)).toBeUndefined())

test.each([
  ['ok', true],
  [' ', false],
  ['12345678901', false],
  ['a\u0085', false],
  ['a\ud800', false],
  ['😀', true],
])('%j is a clean text: %s', (text, clean) => expect(isCleanNoticeText(text, 10)).toBe(clean))
