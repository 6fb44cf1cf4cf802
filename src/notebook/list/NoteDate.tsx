import { useLocale } from '#i18n/locale.ts'
import { useNow } from '#ui/useNow.ts'
import { noteDateLabel } from '../notes/dates.ts'

/** When a note was written, in words that go along with the time. */
export function NoteDate({ at }: { at: number }) {
  const isEnglish = useLocale() === 'en'
  const now = useNow(60_000)
  return <time>{noteDateLabel(at, isEnglish, Math.max(now, at))}</time>
}
