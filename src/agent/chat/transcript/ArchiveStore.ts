import { Store } from '#shared/Store.ts'
import type { ArchiveItem } from '../model.ts'

export interface ArchiveView {
  /** What is loaded, in the order of the archive; there may be gaps. */
  items: readonly ArchiveItem[]
  total: number
}

/** Entries that the computer moved out of the transcript, as far as they were read. */
export class ArchiveStore extends Store<ArchiveView> {
  /** The computer has told how many there are. */
  isCounted = false
  /** Rises when what is loaded stops fitting the archive: answers from before are dropped. */
  generation = 0

  constructor(total = 0) {
    super({ items: [], total })
  }

  /** Takes the newest count; a smaller one means that the archive is another. */
  count(total: number) {
    this.isCounted = true
    const { items, total: before } = this.snapshot()
    const end = (items.at(-1)?.index ?? -1) + 1
    if (total >= end && total >= before) this.change({ total })
    else this.clear(total)
  }

  mergeArchiveItems(added: readonly ArchiveItem[]) {
    const byIndex = new Map([...this.snapshot().items, ...added].map((item) => [item.index, item]))
    const items = [...byIndex.values()].sort((a, b) => a.index - b.index)
    this.change({ items, total: Math.max(this.snapshot().total, (items.at(-1)?.index ?? -1) + 1) })
  }

  clear(total = 0) {
    this.generation++
    this.change({ items: [], total })
  }

  /** The nearest stretch above this entry, or above the end, that isn't loaded. */
  gapBefore(index: number, size: number): { offset: number; limit: number } | undefined {
    const known = new Set(this.snapshot().items.map((item) => item.index))
    let end = index
    while (end > 0 && known.has(end - 1)) end--
    let offset = end
    while (offset > 0 && end - offset < size && !known.has(offset - 1)) offset--
    return end > offset ? { offset, limit: end - offset } : undefined
  }
}
