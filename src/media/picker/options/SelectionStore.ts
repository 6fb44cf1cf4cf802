import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { Store } from '#shared/Store.ts'
import { checkSelectionAdd, isBarring, type LimitReason, type SelectionState } from './limits.ts'
import type { PickerOptions } from './pickerOptions.ts'

/** What is picked in one opening of the picker. */
export class SelectionStore extends Store<SelectionState> {
  constructor(readonly options: PickerOptions) {
    super({ order: [], meta: new Map() })
  }

  has = (id: string) => this.snapshot().meta.has(id)

  /** Picks an item, unless it answers why not. */
  add(item: LibraryItem): LimitReason | undefined {
    const state = this.snapshot()
    const reason = checkSelectionAdd(state, item, this.options)
    if (reason || this.has(item.id)) return reason
    this.change({ order: [...state.order, item.id], meta: new Map(state.meta).set(item.id, item) })
    return undefined
  }

  /** Tells how many of them were picked. */
  remove(ids: readonly string[]): number {
    const { order, meta } = this.snapshot()
    const gone = new Set(ids.filter((id) => meta.has(id)))
    if (gone.size) {
      this.change({
        order: order.filter((id) => !gone.has(id)),
        meta: new Map([...meta].filter(([id]) => !gone.has(id))),
      })
    }
    return gone.size
  }

  /** What a cell shows of it, as one short text: its place from 1, or 0, and whether it is barred. */
  cellSnapshot(item: LibraryItem | undefined) {
    if (!item) return '0|0'
    const state = this.snapshot()
    const place = state.order.indexOf(item.id) + 1
    const barred = !place && isBarring(checkSelectionAdd(state, item, this.options))
    return `${place}|${barred ? 1 : 0}`
  }
}
