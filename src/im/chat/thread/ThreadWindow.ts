import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'

/** So many more messages are drawn at a time. */
const step = 50
/** With more than these the oldest are left out again, once nobody looks at them: many at once, for each time moves all. */
const most = 60
const oldest = 30
/** When more than these come at once, only the newest are drawn. */
const mostAtOnce = 30

type Rows = readonly Pick<ImMessage, 'seq'>[]

/** Which messages of a long thread are drawn: the newest few at first, more on the way up. */
export class ThreadWindow extends Store<{ from: number | undefined }> {
  constructor(private readonly opening: number) {
    super({ from: undefined })
  }

  /** While a chat opens, or opens anew, only what fits on the screen is drawn, so that it shows at once. */
  get hasOpened() {
    return this.snapshot().from !== undefined
  }

  /** The index of the first message that is drawn. */
  startIn = (rows: Rows) => {
    const { from } = this.snapshot()
    if (from === undefined) return Math.max(0, rows.length - this.opening)
    const start = rows.findIndex(({ seq }) => seq >= from || seq === 0)
    return Math.max(0, start)
  }

  widen = (rows: Rows) => this.#startAt(rows, this.startIn(rows) - step)

  /** Draws a message and some before it. */
  reveal = (rows: Rows, seq: number) => {
    const at = rows.findIndex((row) => row.seq === seq)
    if (at >= 0) this.#startAt(rows, Math.min(this.startIn(rows), at - this.opening))
  }

  /** The reader is at the end: a busy chat doesn't grow for ever. */
  trim = (rows: Rows) => {
    const start = this.startIn(rows)
    if (rows.length - start > most) this.#startAt(rows, start + oldest)
  }

  /** The reader is at the end, and something has come in: after an outage that is a lot. */
  grown = (before: Rows, rows: Rows) => {
    if (rows[0] === before[0] && rows.length - before.length > mostAtOnce) this.change({ from: undefined })
  }

  #startAt(rows: Rows, index: number) {
    this.change({ from: index > 0 ? rows[index]!.seq : 0 })
  }
}
