import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { SelectionStore } from '../options/SelectionStore.ts'
import type { ObservableMap } from '../screen/ObservableMap.ts'
import type { ItemPrepState } from '../screen/PickedItems.ts'
import type { Thumbnails } from './Thumbnails.ts'

/** What a cell shows beside its picture. */
interface CellState {
  /** Counted from 1 in the order of picking; 0 when it isn't picked. */
  place: number
  /** Nothing of its kind can be picked now. */
  barred: boolean
  prep: ItemPrepState | undefined
  /** It has no thumbnail. */
  broken: boolean
  /** How often the thumbnail was tried again. */
  retries: number
}

/** All that can change about a cell, behind one subscription: a grid has hundreds of them. */
export class CellStates {
  readonly #known = new WeakMap<LibraryItem, CellState>()
  readonly #listeners = new Listeners()
  #version = 0

  readonly subscribe = this.#listeners.add
  readonly snapshot = () => this.#version

  constructor(
    private readonly selection: SelectionStore,
    private readonly preps: ObservableMap<string, ItemPrepState>,
    private readonly thumbs: Thumbnails,
  ) {
    for (const source of [selection, preps, thumbs]) source.subscribe(this.#changed)
  }

  /** The same object until something of it changes. */
  of = (item: LibraryItem): CellState => {
    const { id } = item
    const state = {
      place: this.selection.placeOf(id),
      barred: this.selection.isBarred(item),
      prep: this.preps.get(id),
      broken: this.thumbs.isBroken(id),
      retries: this.thumbs.retriesOf(id),
    }
    const before = this.#known.get(item)
    const names = Object.keys(state) as (keyof CellState)[]
    if (before && names.every((name) => before[name] === state[name])) return before
    this.#known.set(item, state)
    return state
  }

  #changed = () => {
    this.#version++
    this.#listeners.tell()
  }
}
