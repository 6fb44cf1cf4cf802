/*
 * Compares both clocks: negative times show zero, started seconds are dropped, and 75 minutes
 * become 1:15 for meetings.
 */
import { expect, test } from 'vitest'
import { formatClock, meetingClockText } from './clockText.ts'

test.each([
  [-5, '0:00', '0:00'],
  [59_999, '0:59', '0:59'],
  [3_599_999, '59:59', '59:59'],
  [4_504_000, '75:04', '1:15:04'],
])('%d ms are %s, and %s of a meeting', (ms, clock, meeting) => {
  expect([formatClock(ms), meetingClockText(ms)]).toEqual([clock, meeting])
})
