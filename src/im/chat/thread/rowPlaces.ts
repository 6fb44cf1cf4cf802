import type { ThreadRows } from '#ui/thread/ThreadPosition.ts'

const seqOf = (row: HTMLElement) => Number(row.dataset.seq)

/** The messages in a scroller, as they lie on the screen. The header covers its upper end. */
export class RowPlaces implements ThreadRows {
  constructor(private readonly scroller: HTMLElement) {}

  firstVisibleSeqAnchor(seq?: number) {
    const { top, bottom } = this.#sight()
    const wanted = seq === undefined ? undefined : this.#find(seq)
    const box = wanted?.getBoundingClientRect()
    const isInSight = box && box.bottom > top && box.top < bottom
    const row = isInSight ? wanted : this.#firstBelow(top)
    return row && { seq: seqOf(row), offset: this.#offsetOf(row) }
  }

  offsetOf(seq: number) {
    const row = this.#find(seq)
    return row && this.#offsetOf(row)
  }

  /** The places of all messages in sight. */
  inSight() {
    const { top, bottom } = this.#sight()
    const rows = this.#rows()
    const seqs: number[] = []
    for (let at = firstBelow(rows, top); at < rows.length; at++) {
      if (rows[at]!.getBoundingClientRect().top >= bottom) break
      seqs.push(seqOf(rows[at]!))
    }
    return seqs
  }

  #sight() {
    const { top, bottom } = this.scroller.getBoundingClientRect()
    const header = Number.parseFloat(getComputedStyle(this.scroller).scrollPaddingTop) || 0
    return { top: top + header, bottom }
  }

  #rows = () => this.scroller.querySelectorAll<HTMLElement>('[data-seq]')

  #find = (seq: number) => this.scroller.querySelector<HTMLElement>(`[data-seq="${seq}"]`) ?? undefined

  #firstBelow(top: number) {
    const rows = this.#rows()
    return rows[firstBelow(rows, top)]
  }

  #offsetOf = (row: HTMLElement) =>
    row.getBoundingClientRect().top - this.scroller.getBoundingClientRect().top
}

/** The first row that ends below a height. They lie in order, so few need to be measured. */
function firstBelow(rows: ArrayLike<HTMLElement>, top: number) {
  let [low, high] = [0, rows.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (rows[middle]!.getBoundingClientRect().bottom > top) high = middle
    else low = middle + 1
  }
  return low
}
