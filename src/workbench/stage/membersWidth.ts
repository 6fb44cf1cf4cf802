/*
 * Clamps the members' width to the view, and keeps it in one JSON record together with the widths
 * of other columns. Each save reads that record again and writes it back whole, so the other
 * widths stay.
 */
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isNumberBetween, isRecord } from '#shared/records.ts'

const columnSplitKey = 'tovra.workbench.columnSplit'
const columns = ['roster', 'cards', 'list', 'mobileRoster'] as const

export const mobileRosterMinWidth = 172
export const mobileRosterMaxWidth = 380
/** Always left to what stands beside the members. */
const mobileContentMinWidth = 260

type ColumnSplit = Partial<Record<(typeof columns)[number], number>>

/** Widths of columns as they are kept, those of other layouts too. */
function sanitizeColumnSplit(value: unknown): ColumnSplit {
  if (!isRecord(value)) return {}
  const known = columns.flatMap((name) => {
    const width = value[name]
    return isNumberBetween(width, 120, 1600) ? [[name, Math.round(width)]] : []
  })
  return Object.fromEntries(known)
}

export const clampMembersWidth = (width: number, viewWidth: number) => {
  // A view width of 0 sets no limit of its own. In a view of 400, 260 for the content would leave
  // 140, so the lower bound of 172 wins.
  const widest = viewWidth
    ? Math.max(mobileRosterMinWidth, viewWidth - mobileContentMinWidth)
    : mobileRosterMaxWidth
  return Math.round(Math.min(mobileRosterMaxWidth, widest, Math.max(mobileRosterMinWidth, width)))
}

/** The members' width on this device, for all groups. */
export function keptMembersWidth(store: KeyValueStore) {
  const readSplit = () => sanitizeColumnSplit(parseJson(store.get(columnSplitKey) ?? ''))
  return {
    read: () => readSplit().mobileRoster,
    save(width: number | undefined) {
      const { mobileRoster: _, ...others } = readSplit()
      // An undefined width, or one outside 120 to 1600, falls out here; that is how a kept width
      // is forgotten.
      const split = sanitizeColumnSplit({ ...others, mobileRoster: width })
      if (Object.keys(split).length > 0) store.set(columnSplitKey, JSON.stringify(split))
      else store.remove(columnSplitKey)
    },
  }
}
