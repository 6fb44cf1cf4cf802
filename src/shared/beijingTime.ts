import { isNumberBetween } from './records.ts'

/** Calls and office work are told in China's time, whatever the phone's. */
export const beijingOffsetMs = 8 * 3_600_000

/** No calendar goes further. */
export const latestTime = 8.64e15 - beijingOffsetMs

/** A time that a calendar has: writing any other one throws. */
export const calendarTime = (value: unknown) => (isNumberBetween(value, 0, latestTime) ? value : undefined)

/** "2026-03-05 09:07" */
export const formatBeijingMinute = (time: number) =>
  new Date(time + beijingOffsetMs).toISOString().slice(0, 16).replace('T', ' ')

export function parseBeijingMinute(text: string): number | undefined {
  const match = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d)$/.exec(text.trim())
  if (!match) return undefined
  const time = Date.parse(`${match[1]}T${match[2]}Z`) - beijingOffsetMs
  // A day that the month lacks, or hour 24, comes out as another one.
  return Number.isFinite(time) && formatBeijingMinute(time) === `${match[1]} ${match[2]}` ? time : undefined
}
