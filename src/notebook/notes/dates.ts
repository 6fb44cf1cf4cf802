import { twoDigits } from '#shared/text/clockText.ts'
import { type NotebookNote, pageOf } from './note.ts'

const minuteMs = 60_000
const dayMs = 24 * 60 * minuteMs
const weekdays = {
  zh: ['周日', '周一', '周二', '周三', '周四', '周五', '周六'],
  en: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
}

const midnight = (ms: number) => new Date(ms).setHours(0, 0, 0, 0)

const daysBetween = (ms: number, now: number) => Math.round((midnight(now) - midnight(ms)) / dayMs)

export function noteDateLabel(ms: number, english: boolean, now = Date.now()) {
  if (!ms) return ''
  if (ms <= now && now - ms < minuteMs) return english ? 'Just now' : '刚刚'
  const date = new Date(ms)
  const clock = `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
  const days = daysBetween(ms, now)
  if (days <= 0) return clock
  if (days === 1) return `${english ? 'Yesterday' : '昨天'} ${clock}`
  if (days < 7) return `${weekdays[english ? 'en' : 'zh'][date.getDay()]} ${clock}`
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  if (year !== new Date(now).getFullYear()) return `${year}/${month}/${day}`
  return english ? `${month}/${day}` : `${month}月${day}日`
}

export type NoteListGroup = 'pinned' | 'today' | 'yesterday' | 'week' | 'earlier'

export function noteListGroup(note: NotebookNote, now = Date.now()): NoteListGroup {
  if (pageOf(note)?.pinned) return 'pinned'
  const days = daysBetween(note.updated || now, now)
  if (days <= 0) return 'today'
  if (days === 1) return 'yesterday'
  return days < 7 ? 'week' : 'earlier'
}
