import { changeTime, daysBetween } from '#shared/text/changeTimes.ts'
import { type NotebookNote, pageOf } from './note.ts'

const minuteMs = 60_000

export function noteDateLabel(ms: number, english: boolean, now: number) {
  if (!ms) return ''
  if (ms <= now && now - ms < minuteMs) return english ? 'Just now' : '刚刚'
  return changeTime(ms, english ? 'en' : 'zh', now)
}

export type NoteListGroup = 'pinned' | 'today' | 'yesterday' | 'week' | 'earlier'

export function noteListGroup(note: NotebookNote, now: number): NoteListGroup {
  if (pageOf(note)?.pinned) return 'pinned'
  const days = daysBetween(note.updated || now, now)
  if (days <= 0) return 'today'
  if (days === 1) return 'yesterday'
  return days < 7 ? 'week' : 'earlier'
}
