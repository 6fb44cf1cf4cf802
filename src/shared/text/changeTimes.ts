import { timeOfDay } from './clockText.ts'

export const weekdays = {
  zh: ['周日', '周一', '周二', '周三', '周四', '周五', '周六'],
  en: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
}

const yesterday = { zh: '昨天', en: 'Yesterday' }
const dayMs = 86_400_000

const midnight = (ms: number) => new Date(ms).setHours(0, 0, 0, 0)

/** How many midnights lie between. A day on which the clocks change is an hour shorter or longer. */
export const daysBetween = (from: number, to: number) => Math.round((midnight(to) - midnight(from)) / dayMs)

const halfYearMs = 183 * dayMs

/** Whether a day without its year would be taken for another year's; in January, last December is plain enough. */
export const needsYear = (ms: number, now: number) =>
  new Date(ms).getFullYear() !== new Date(now).getFullYear() && Math.abs(now - ms) > halfYearMs

/**
 * What a time of day has before it, as formats name it: nothing today, else the day, and its year where that is needed.
 * The month has its name, for phones write 1/5 either way round.
 */
export function dayBefore(ms: number, now: number): Intl.DateTimeFormatOptions {
  if (daysBetween(ms, now) === 0) return {}
  return { ...(needsYear(ms, now) && { year: 'numeric' }), month: 'short', day: 'numeric' }
}

/** When something was changed last, in as few words as possible: "09:05", "周五 09:05", "12月17日", "2025/12/31". */
export function changeTime(ms: number, language: 'zh' | 'en', now: number) {
  const date = new Date(ms)
  const days = daysBetween(ms, now)
  if (days <= 0) return timeOfDay(date)
  if (days === 1) return `${yesterday[language]} ${timeOfDay(date)}`
  if (days < 7) return `${weekdays[language][date.getDay()]} ${timeOfDay(date)}`
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  if (year !== new Date(now).getFullYear()) return `${year}/${month}/${day}`
  return language === 'en' ? `${month}/${day}` : `${month}月${day}日`
}
