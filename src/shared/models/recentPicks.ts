import { isRecord } from '../records.ts'
import { isBlank } from '../text/whitespace.ts'

/** A model that the user chose lately, and the pool that served it. */
export interface RecentModelPick {
  modelKey: string
  poolKey: string
  selectedAt?: number
}

const mostPicks = 5

const isKey = (value: unknown): value is string => typeof value === 'string' && !isBlank(value)

/** Reads stored picks, newest first; of two for one model or pool the first stays. */
export function normalizeRecentPicks(value: unknown): RecentModelPick[] {
  const picks: RecentModelPick[] = []
  for (const entry of Array.isArray(value) ? (value as unknown[]) : []) {
    if (picks.length === mostPicks) break
    if (!isRecord(entry) || !isKey(entry.modelKey) || !isKey(entry.poolKey)) continue
    const { modelKey, poolKey, selectedAt } = entry
    if (picks.some((pick) => pick.modelKey === modelKey || pick.poolKey === poolKey)) continue
    const isMoment = Number.isSafeInteger(selectedAt) && Number(selectedAt) > 0
    picks.push({ modelKey, poolKey, ...(isMoment && { selectedAt: Number(selectedAt) }) })
  }
  return picks
}

export function addRecentPick(picks: readonly RecentModelPick[], pick: RecentModelPick): RecentModelPick[] {
  const all = [pick, ...picks]
  if (pick.selectedAt) all.sort((a, b) => (b.selectedAt ?? 0) - (a.selectedAt ?? 0))
  return normalizeRecentPicks(all)
}
