/*
 * Turns a millisecond time into short texts in the device's own time zone.
 */
import { timeOfDay, twoDigits } from '#shared/text/clockText.ts'

/** "2026-05", by the phone's calendar. */
export function currentMonthKey(now: number) {
  const day = new Date(now)
  // getMonth counts from 0, so May is 4 and becomes "05".
  return `${day.getFullYear()}-${twoDigits(day.getMonth() + 1)}`
}

/** "5/9 08:30", by the phone's clock. */
export function formatShortDateTime(time: number) {
  const day = new Date(time)
  return `${day.getMonth() + 1}/${day.getDate()} ${timeOfDay(day)}`
}
