import { needsYear } from '../text/changeTimes.ts'
import { timeOfDay } from '../text/clockText.ts'
import type { Translate } from '../text/translate.ts'

/** When a message was sent: "09:05" today, "12/18 09:05" on another day, "2025/3/5 09:05" long ago. */
export function formatChatTime(ms: number, timeFirst: boolean, now: number): string {
  const date = new Date(ms)
  const time = timeOfDay(date)
  if (date.toDateString() === new Date(now).toDateString()) return time
  const year = needsYear(ms, now) ? `${date.getFullYear()}/` : ''
  const day = `${year}${date.getMonth() + 1}/${date.getDate()}`
  return timeFirst ? `${time} ${day}` : `${day} ${time}`
}

/** How long a task took: "42 秒", "3 分 5 秒". */
export function formatShortDuration(ms: number, tr: Translate): string {
  const seconds = Math.max(1, Math.round(ms / 1000))
  if (seconds < 60) return `${seconds} ${tr('秒')}`
  const rest = seconds % 60 ? ` ${seconds % 60} ${tr('秒')}` : ''
  return `${Math.floor(seconds / 60)} ${tr('分')}${rest}`
}

/** How long ago something was: "刚刚", "42 秒前", "3 分前". */
export function formatAgo(from: number, now: number, tr: Translate): string {
  const seconds = Math.max(0, Math.floor((now - from) / 1000))
  if (seconds < 10) return tr('刚刚')
  const [count, unit] = seconds < 60 ? [seconds, tr('秒')] : [Math.floor(seconds / 60), tr('分')]
  // Latin words need a blank between them.
  return `${count} ${unit}${/[a-z]$/i.test(unit) ? ' ' : ''}${tr('前')}`
}
