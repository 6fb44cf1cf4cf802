import { sameJson } from '#shared/sameJson.ts'
import type { BackgroundItem } from '../records/activity.ts'

/** A piece of background work under its colleague's name. */
export interface TrayEntry {
  key: string
  item: BackgroundItem
  /** It has ended, and is on its way out. */
  leaving: boolean
}

/** How long what has ended takes to go. */
export const bgTrayLeaveMs = 280

/** Two jobs may be called the same. */
function keyed(items: readonly BackgroundItem[]): TrayEntry[] {
  const times = new Map<string, number>()
  return items.map((item) => {
    const nth = (times.get(item.id) ?? 0) + 1
    times.set(item.id, nth)
    return { key: `${item.id} ${nth}`, item, leaving: false }
  })
}

/** What there is now, then what was there before and leaves. Gives the same list when nothing has changed. */
export function trayEntries(before: readonly TrayEntry[], items: readonly BackgroundItem[]) {
  const current = keyed(items)
  const keys = new Set(current.map(({ key }) => key))
  const gone = before.filter(({ key }) => !keys.has(key)).map((entry) => ({ ...entry, leaving: true }))
  const now = [...current, ...gone]
  return sameJson(before, now) ? before : now
}
