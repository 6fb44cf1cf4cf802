import { beijingOffsetMs } from '#shared/beijingTime.ts'
import { parseClockMinutes } from '#shared/office/fieldDates.ts'

const dayMinutes = 1440
/** Who leaves before four in the morning has worked the day before. */
const dayStartMinute = 240

export interface MinuteInterval {
  startMinute: number
  endMinute: number
}

/** The moment in China's time, to be read with the UTC members of the date. */
function chinaTimeOf(time: number): Date {
  const date = new Date(time + beijingOffsetMs)
  const year = date.getUTCFullYear()
  if (!(year >= 100 && year <= 9999)) throw new RangeError('Invalid attendance timestamp')
  return date
}

const inAttendanceDay = (minute: number) => (minute < dayStartMinute ? minute + dayMinutes : minute)

/** The minute of the working day, which goes on until four in the morning. */
export function attendanceMinuteOf(time: number): number {
  const date = chinaTimeOf(time)
  return inAttendanceDay(date.getUTCHours() * 60 + date.getUTCMinutes())
}

/** The working day that a moment belongs to, as YYYY-MM-DD. */
export const attendanceDayOf = (time: number) =>
  chinaTimeOf(time - dayStartMinute * 60_000)
    .toISOString()
    .slice(0, 10)

/** The minute of that day for a time in a rule, such as "09:00". */
export function attendanceRuleMinute(text: string): number {
  const minute = parseClockMinutes(text)
  if (minute === undefined) throw new RangeError('Invalid attendance rule time')
  return inAttendanceDay(minute)
}

/** The week that holds the day, Monday first. */
export function weekDaysOf(day: string): string[] {
  const date = new Date(`${day}T00:00:00Z`)
  if (Number.isNaN(date.getTime())) return []
  const monday = date.getUTCDate() - ((date.getUTCDay() + 6) % 7)
  return Array.from({ length: 7 }, (_, i) =>
    new Date(Date.UTC(date.getUTCFullYear(), date.getUTCMonth(), monday + i)).toISOString().slice(0, 10),
  )
}

/** Joins what overlaps or touches. */
export function mergeMinuteIntervals(intervals: readonly MinuteInterval[]): MinuteInterval[] {
  const merged: MinuteInterval[] = []
  for (const interval of [...intervals].sort((a, b) => a.startMinute - b.startMinute)) {
    const last = merged.at(-1)
    if (last && interval.startMinute <= last.endMinute) {
      last.endMinute = Math.max(last.endMinute, interval.endMinute)
    } else merged.push({ ...interval })
  }
  return merged
}

const toHundredths = (value: number) => Math.round(value * 100) / 100

export const minutesToHours = (minutes: number) => toHundredths(minutes / 60)

/** For a table cell, which stays empty without a value. */
export const roundHours = (hours: number | null | undefined) =>
  hours === null || hours === undefined ? '' : toHundredths(hours)
