import { isRecord } from '#shared/records.ts'

const daysBack = 30

/** The days before this one, the nearest first. */
function daysBefore(day: string) {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return Array.from({ length: daysBack }, (_, at) =>
    new Date(Date.UTC(year, month - 1, date - at - 1)).toISOString().slice(0, 10),
  )
}

/** All months that hold this day or one of the thirty before it, the first one first. */
export const monthsBefore = (day: string) =>
  [...new Set([day, ...daysBefore(day)].map((one) => one.slice(0, 7)))].reverse()

/** The user names of all who have clocked in during the thirty days before this one. */
export function regularsOf(records: readonly unknown[], day: string): ReadonlySet<string> {
  const days = new Set(daysBefore(day))
  return new Set(
    records.flatMap((record) => {
      if (!isRecord(record) || typeof record.day !== 'string' || !isRecord(record.who)) return []
      const { username } = record.who
      return typeof username === 'string' && days.has(record.day) ? username : []
    }),
  )
}
