import { useLocale } from '#i18n/locale.ts'
import { useNow } from '#ui/useNow.ts'
import { noteDateLabel } from '../notes/dates.ts'

const minuteMs = 60_000

/** When a note was written, in words that go along with the time. */
export function NoteDate({ at }: { at: number }) {
  const isEnglish = useLocale() === 'en'
  const drawn = useNow(minuteMs)
  // It may be up to a minute later by now; what lies further ahead is from a device whose clock is.
  const now = Math.max(drawn, Math.min(at, drawn + minuteMs))
  return <time>{noteDateLabel(at, isEnglish, now)}</time>
}
