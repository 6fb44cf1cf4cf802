/*
 * Turns a time into a short label by trying units from small to large, so each branch relies on
 * the earlier ones having failed.
 */
import { counted, type Translate } from '#shared/text/translate.ts'

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

/** How long ago something was learned; after a month its day. */
export function memoryAgeLabel(at: number | undefined, now: number, tr: Translate): string {
  if (at === undefined) return ''
  const age = now - at
  // A time later than `now` gives a negative age and ends here too.
  if (age < minute) return tr('刚刚')
  if (age < hour) return `${Math.floor(age / minute)} ${tr('分钟前')}`
  if (age < day) return `${Math.floor(age / hour)} ${tr('小时前')}`
  if (age < 30 * day) return counted(Math.floor(age / day), tr('天前'))
  return new Date(at).toLocaleDateString('zh-CN', { year: 'numeric', month: '2-digit', day: '2-digit' })
}
