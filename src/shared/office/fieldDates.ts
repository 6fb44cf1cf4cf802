import { beijingOffsetMs } from '../beijingTime.ts'

const dayMs = 86_400_000
const written =
  /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d)(?::(\d\d)(?:\.(\d{1,3}))?)?(?:(Z)|([+-])(\d\d):(\d\d))?)?$/

interface ParsedDateTime {
  /** YYYY-MM-DD in China time, as are all of a form's dates. */
  date: string
  /** HH:mm, when the value had a time. */
  time?: string
  epoch: number
}

/** Reads a form's date or date and time; a value that names no zone is China time. */
export function parseDateTime(value: unknown): ParsedDateTime | undefined {
  const parts = typeof value === 'string' ? written.exec(value) : null
  if (!parts) return undefined
  const [year, month, day, hour, minute, second] = parts.slice(1, 7).map((part) => Number(part ?? 0)) as [
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  const [fraction = '', utc, sign, zoneHour, zoneMinute] = parts.slice(7)
  const daysInMonth = new Date(Date.UTC(year, month, 0)).getUTCDate()
  if (year < 100 || month < 1 || month > 12 || day < 1 || day > daysInMonth) return undefined
  if (hour > 23 || minute > 59 || second > 59) return undefined
  if (Number(zoneHour ?? 0) > 23 || Number(zoneMinute ?? 0) > 59) return undefined

  const zone = (Number(zoneHour) * 60 + Number(zoneMinute)) * 60_000
  const offset = utc ? 0 : sign ? (sign === '-' ? -zone : zone) : beijingOffsetMs
  const milliseconds = Number(fraction.padEnd(3, '0'))
  const epoch = Date.UTC(year, month - 1, day, hour, minute, second, milliseconds) - offset
  const inChina = new Date(epoch + beijingOffsetMs)
  if (inChina.getUTCFullYear() < 100 || inChina.getUTCFullYear() > 9999) return undefined
  const text = inChina.toISOString()
  const date = text.slice(0, 10)
  return parts[4] === undefined ? { date, epoch } : { date, time: text.slice(11, 16), epoch }
}

/** What a form shows for a field's value. */
export function formatFieldValue(kind: string, value: unknown) {
  const parsed = kind === 'date' || kind === 'datetime' ? parseDateTime(value) : undefined
  if (!parsed) return String(value ?? '')
  return parsed.time ? `${parsed.date} ${parsed.time}` : parsed.date
}

/** A field's value as forms keep it. */
export function dateFieldValue(value: unknown) {
  const parsed = parseDateTime(value)
  return parsed?.time ? `${parsed.date}T${parsed.time}` : parsed?.date
}

/** The moment of a value; a date without time that ends something means the end of its day. */
export function fieldTimeEpoch(value: unknown, { end = false } = {}) {
  const parsed = parseDateTime(value)
  if (!parsed) return Number.NaN
  return end && !parsed.time ? parsed.epoch + dayMs : parsed.epoch
}

/** Minutes since midnight. */
export function parseClockMinutes(text: unknown): number | undefined {
  const parts = typeof text === 'string' ? /^([01]\d|2[0-3]):([0-5]\d)$/.exec(text) : null
  return parts ? Number(parts[1]) * 60 + Number(parts[2]) : undefined
}

/** Midnight in China before the moment. */
export const chinaDayStart = (epoch: number) =>
  Math.floor((epoch + beijingOffsetMs) / dayMs) * dayMs - beijingOffsetMs

/** How long two stretches of time have in common. */
export const overlapMs = (startA: number, endA: number, startB: number, endB: number) =>
  Math.max(0, Math.min(endA, endB) - Math.max(startA, startB))
