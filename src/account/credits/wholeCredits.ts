import { useLocale } from '#i18n/locale.ts'

/** Writes what members have used, and may use, without the fractions of a credit. */
export function useWholeCredits() {
  const locale = useLocale()
  return (credits: number) => Math.round(credits).toLocaleString(locale)
}
