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

  /** Counted from 1; 0 when it isn't picked. */
  placeOf = (id: string) => this.snapshot().order.indexOf(id) + 1

  /** Whether no item of this kind can be picked any more. */
  isBarred = (item: LibraryItem) =>
    !this.has(item.id) && isBarring(checkSelectionAdd(this.snapshot(), item, this.options))
}
