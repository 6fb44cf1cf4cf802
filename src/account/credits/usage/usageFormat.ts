import { type Locale, useLocale } from '#i18n/locale.ts'

const at = (day: string) => new Date(`${day}T00:00:00Z`)

function formatsOf(locale: Locale) {
  const inUtc = (style: Intl.DateTimeFormatOptions) => {
    const format = new Intl.DateTimeFormat(locale, { ...style, timeZone: 'UTC' })
    return (day: string) => format.format(at(day))
  }
  const whole = new Intl.NumberFormat(locale, { maximumFractionDigits: 0 })
  const small = new Intl.NumberFormat(locale, { maximumFractionDigits: 1 })
  const compact = new Intl.NumberFormat(locale, { notation: 'compact' })
  return {
    number: (value: number) => value.toLocaleString(locale),
    /** For the narrow room above a bar. */
    shortNumber: (value: number) => (value < 10 ? small : value < 100_000 ? whole : compact).format(value),
    date: inUtc({ year: 'numeric', month: 'short', day: 'numeric' }),
    month: inUtc({ year: 'numeric', month: 'long' }),
    weekday: inUtc({ weekday: 'short' }),
    dayOfMonth: inUtc({ day: 'numeric' }),
  }
}

const formats = { zh: formatsOf('zh'), en: formatsOf('en') }

export type UsageFormat = ReturnType<typeof formatsOf>

/** How figures and days are written in the user's language; days are those of the relay's calendar. */
export const useUsageFormat = (): UsageFormat => formats[useLocale()]
