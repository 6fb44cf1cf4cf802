/*
 * Splits a day's heading into its date and the rest, by the device's time zone: in English, 3 July
 * 2026 seen in 2027 gives "07.03" and "Fri 2026".
 */
import type { Locale } from '#i18n/locale.ts'

/** "06.13 周五", with the year unless it is this one. */
export function dayHeading(time: number, locale: Locale, now: number) {
  const day = new Date(time)
  const date = [day.getMonth() + 1, day.getDate()].map((part) => String(part).padStart(2, '0')).join('.')
  const language = locale === 'zh' ? 'zh-CN' : 'en-US'
  const weekday = new Intl.DateTimeFormat(language, { weekday: 'short' }).format(day)
  const year = day.getFullYear() === new Date(now).getFullYear() ? [] : [day.getFullYear()]
  return { date, rest: [weekday, ...year].join(' ') }
}
