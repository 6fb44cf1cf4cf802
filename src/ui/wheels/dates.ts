import { twoDigits } from '#shared/text/clockText.ts'
import type { Translate } from '#shared/text/translate.ts'

export interface WheelRow {
  key: string
  label: string
}

/** Days before and after today that a form's date wheel offers. */
const dateWheelSpanDays = 365

export const weekdayNames = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'] as const

const numbered = (count: number): readonly WheelRow[] =>
  Array.from({ length: count }, (_, value) => ({ key: twoDigits(value), label: twoDigits(value) }))

export const hourRows = numbered(24)
export const minuteRows = numbered(60)

export const formatDayKey = (day: Date) =>
  `${String(day.getFullYear()).padStart(4, '0')}-${twoDigits(day.getMonth() + 1)}-${twoDigits(day.getDate())}`

/** So many calendar days from now; one has 23 or 25 hours where the clocks change. */
export const dayKeyIn = (days: number, now = new Date()) =>
  formatDayKey(new Date(now.getFullYear(), now.getMonth(), now.getDate() + days))

export const formatTime = (hour: number, minute: number) => `${twoDigits(hour)}:${twoDigits(minute)}`

export const dateTimeValue = (day: string, hour: number, minute: number, withTime: boolean) =>
  withTime ? `${day}T${formatTime(hour, minute)}` : day

/** The month counts from 0. */
export const monthValue = (year: number, month: number) => `${year}-${twoDigits(month + 1)}`

const dayMs = 24 * 3_600_000

/**
 * Calendar days around the one on which the wheel was opened, so that none moves overnight; one of 23 or 25 hours counts
 * once like any other.
 */
function dayRows(
  today: Date,
  openedOn: Date,
  [first, last]: readonly [number, number],
  label: (day: Date, distance: number) => string,
) {
  const rows: WheelRow[] = []
  const start = new Date(today).setHours(0, 0, 0, 0)
  for (let place = first; place <= last; place++) {
    const day = new Date(openedOn.getFullYear(), openedOn.getMonth(), openedOn.getDate() + place)
    rows.push({ key: formatDayKey(day), label: label(day, Math.round((day.getTime() - start) / dayMs)) })
  }
  return rows
}

const nearDays = new Map([
  [-1, '昨天'],
  [0, '今天'],
  [1, '明天'],
])

function dayLabel(day: Date, distance: number, tr: Translate) {
  const near = nearDays.get(distance)
  return near ? tr(near) : `${day.getMonth() + 1}月${day.getDate()}日 ${tr(weekdayNames[day.getDay()]!)}`
}

/** Today and the year after it. */
export const upcomingDateList = (tr: Translate, today = new Date(), openedOn = today): readonly WheelRow[] =>
  dayRows(today, openedOn, [0, 365], (day, distance) => dayLabel(day, distance, tr))

/** The year before and after today; `selected` has a row of its own when it lies further away. */
export function pickerDateList(
  tr: Translate,
  selected?: string,
  today = new Date(),
  openedOn = today,
): readonly WheelRow[] {
  const rows = dayRows(today, openedOn, [-dateWheelSpanDays, dateWheelSpanDays], (day, distance) =>
    nearDays.has(distance)
      ? dayLabel(day, distance, tr)
      : `${day.getFullYear()}年${dayLabel(day, distance, tr)}`,
  )
  return withDay(rows, selected)
}

/** The rows with one for the day, in order, when it is missing. */
export const withDay = (rows: readonly WheelRow[], day: string | undefined) =>
  !day || rows.some(({ key }) => key === day)
    ? rows
    : [...rows, { key: day, label: day }].sort((a, b) => (a.key < b.key ? -1 : 1))

/** "今天 09:30" and the like for a date-and-time value. */
export function dueLabel(value: string, tr: Translate, today: number) {
  const day = value.slice(0, 10)
  const label = upcomingDateList(tr, new Date(today)).find(({ key }) => key === day)?.label ?? day
  return `${label} ${value.slice(11, 16)}`
}
