import { dayBefore } from '#shared/text/changeTimes.ts'

const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const

/** The time of day, behind the date if that isn't today's. */
export function assistantTimeText(at: number, timeZone: string, today: number) {
  const time = new Date(at)
  if (Number.isNaN(time.getTime())) return ''
  return time.toLocaleString(undefined, { ...dayBefore(at, today), ...clock, timeZone })
}
