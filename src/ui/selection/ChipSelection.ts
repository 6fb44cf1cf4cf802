import { Store } from '#shared/Store.ts'
import { joinSelectedWords, segmentWords } from './words.ts'

/** The words of a text of which some are chosen, by a tap or by a finger that goes over them. */
export class ChipSelection extends Store<{ selected: ReadonlySet<number> }> {
  readonly segments
  readonly #words: readonly number[]
  #drag: { anchor: number; adds: boolean } | undefined

  constructor(text: string) {
    super({ selected: new Set() })
    this.segments = segmentWords(text)
    this.#words = this.segments.flatMap(({ isWord }, at) => (isWord ? [at] : []))
  }

  get isDragging() {
    return this.#drag !== undefined
  }

  /** Whether there are words, and all of them are chosen. */
  isAll = (selected: ReadonlySet<number>) => this.#words.length > 0 && selected.size === this.#words.length

  toggleAll = () =>
    this.change({ selected: new Set(this.isAll(this.snapshot().selected) ? [] : this.#words) })

  text = () => joinSelectedWords(this.segments, this.snapshot().selected)

  press(at: number) {
    this.#drag = { anchor: at, adds: !this.snapshot().selected.has(at) }
    this.dragTo(at)
  }

  dragTo(at: number) {
    if (!this.#drag) return
    const { adds, anchor } = this.#drag
    const [from, to] = [Math.min(anchor, at), Math.max(anchor, at)]
    const selected = new Set(this.snapshot().selected)
    for (const word of this.#words) {
      if (word < from || word > to) continue
      if (adds) selected.add(word)
      else selected.delete(word)
    }
    this.change({ selected })
  }

  release = () => {
    this.#drag = undefined
  }
}
