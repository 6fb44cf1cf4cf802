import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'

type Slots = readonly (LibraryItem | undefined)[]

export interface LibraryDifference {
  /** How many came at the top. */
  inserted: number
  removedIds: readonly string[]
}

/**
 * Where the items of an older listing stand in a newer one, so that they needn't be fetched again. None when the two
 * don't fit together.
 */
export function seedFrom(
  old: Slots,
  fresh: Slots,
  { inserted, removedIds }: LibraryDifference,
): [index: number, item: LibraryItem][] {
  const removed = new Set(removedIds)
  const seen = old.filter((item) => item && removed.has(item.id)).length
  const firstGap = old.findIndex((item) => !item)
  // One that was removed unseen may have stood in any gap.
  const carried = seen === removed.size || firstGap < 0 ? old : old.slice(0, firstGap)

  const moved: [number, LibraryItem][] = []
  let passed = 0
  let agreeing = 0
  for (const [index, item] of carried.entries()) {
    if (!item) continue
    if (removed.has(item.id)) {
      passed++
      continue
    }
    const to = index + Math.max(0, Math.floor(inserted)) - passed
    if (to >= fresh.length) break
    const there = fresh[to]
    if (there && there.id !== item.id) return []
    if (there) agreeing++
    else moved.push([to, item])
  }
  return agreeing ? moved : []
}
