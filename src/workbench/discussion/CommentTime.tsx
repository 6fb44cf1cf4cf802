import { currentLocale } from '#i18n/locale.ts'
import { needsYear } from '#shared/text/changeTimes.ts'
import { useToday } from '#ui/useToday.ts'
import styles from './DiscussionThread.module.css'

const clock = { hour: '2-digit', minute: '2-digit' } as const
const date = { month: 'short', day: 'numeric', ...clock } as const

interface Props {
  at: number
  /** Other days are told with their year, however near. */
  withYear?: boolean
}

/** The time of day, with the date before it on any other day. Nothing when nobody knows. */
export function CommentTime({ at, withYear = false }: Props) {
  const today = useToday()
  if (at <= 1000) return null
  const when = new Date(at)
  const locale = currentLocale() === 'en' ? 'en' : 'zh-CN'
  const full = when.toLocaleString(
    locale,
    withYear || needsYear(at, today) ? { year: 'numeric', ...date } : date,
  )
  const isToday = when.toDateString() === new Date(today).toDateString()
  return (
    <time className={styles.time} dateTime={when.toISOString()} title={full}>
      {isToday ? when.toLocaleTimeString(locale, clock) : full}
    </time>
  )
}
