/*
 * Draws a button that starts a sync and tells the state of the last one with its age. While
 * `busy`, it is disabled and shows no age; after a failure, the age is that of the last success,
 * and says so.
 */
import { type Locale, useLocale, useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useNow } from '#ui/useNow.ts'
import styles from './MailSyncButton.module.css'

interface Props {
  /** The last success. */
  at: number | undefined
  busy: boolean
  failed: boolean
  refresh: () => void
}

const minuteMs = 60_000

/** How long ago the mail was fetched, in the words of the language. */
function syncAge(at: number, now: number, locale: Locale, tr: Translate) {
  const minutes = Math.floor((now - at) / minuteMs)
  if (minutes < 1) return tr('刚刚')
  const words = new Intl.RelativeTimeFormat(locale)
  if (minutes < 60) return words.format(-minutes, 'minute')
  // 150 minutes become 2 hours, for parts are cut off; the minus sign puts them in the past. From
  // 1440 minutes, a full day, the date stands instead.
  if (minutes < 1440) return words.format(-Math.floor(minutes / 60), 'hour')
  return new Date(at).toLocaleDateString(locale)
}

/** Fetches new mail, and tells how that went last. */
export function MailSyncButton({ at, busy, failed, refresh }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const now = useNow(minuteMs, at !== undefined)
  const state = busy ? '正在同步…' : failed ? '同步失败' : at ? '已同步' : '同步'
  // `now` may be older than a sync that has just ended, so the later of the two keeps the age from
  // falling below zero.
  const age = at && !busy ? syncAge(at, Math.max(at, now), locale, tr) : ''
  return (
    <button
      type="button"
      className={styles.sync}
      disabled={busy}
      title={at ? new Date(at).toLocaleString(locale) : undefined}
      onClick={refresh}
    >
      {busy ? <Spinner size={16} /> : <Icon name="refresh" size={16} full />}
      {[tr(state), age && failed && tr('上次成功'), age].filter(Boolean).join(' · ')}
    </button>
  )
}
