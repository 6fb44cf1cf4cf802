import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'
import { isSelectable } from './isSelectable.ts'

interface MessageSelectionView {
  /** Chosen messages by their places; none while nothing is being selected. */
  seqs: ReadonlySet<number> | undefined
  /** Where a range begins. */
  anchor: number | undefined
  /** The chosen messages are being deleted; this many are done. */
  deleted: number | undefined
  /** Of so many. */
  toDelete: number
}

/** The places of all messages between two, in whichever order these are. */
function selectSeqRange(messages: readonly ImMessage[], anchor: number, target: number): number[] {
  const indexOf = (seq: number) => messages.findIndex((row) => row.seq === seq && isSelectable(row))
  const ends = [indexOf(anchor), indexOf(target)].sort((a, b) => a - b)
  if (ends[0]! < 0) return []
  const between = messages.slice(ends[0], ends[1]! + 1).filter(isSelectable)
  return [...new Set(between.map(({ seq }) => seq))]
}

/** The messages of a chat that the user has chosen, to forward or delete them together. */
export class MessageSelection extends Store<MessageSelectionView> {
  #choosing = new AbortController()

  constructor() {
    super({ seqs: undefined, anchor: undefined, deleted: undefined, toDelete: 0 })
  }

  /** Aborted when the present selecting ends: what was begun for it ends too. */
  get over() {
    return this.#choosing.signal
  }

  get isBusy() {
    return this.snapshot().deleted !== undefined
  }

  begin = (seq: number) => {
    this.end()
    this.#choosing = new AbortController()
    this.change({ seqs: new Set([seq]), anchor: seq })
  }

  toggle = (seq: number) => {
    const { seqs: before, anchor } = this.snapshot()
    if (!before || this.isBusy) return
    const seqs = new Set(before)
    if (!seqs.delete(seq)) seqs.add(seq)
    this.#choose(seqs, anchor)
  }

  /** Adds everything from the anchor up to a message; the answer is how many that are. */
  extendTo = (seq: number, messages: readonly ImMessage[]): number => {
    const { seqs, anchor } = this.snapshot()
    if (!seqs || anchor === undefined || this.isBusy) return 0
    const range = selectSeqRange(messages, anchor, seq)
    if (range.length) this.change({ seqs: new Set([...seqs, ...range]) })
    return range.length
  }

  /** Lets go of messages that are gone, or were withdrawn. */
  keepAmong(messages: readonly ImMessage[]) {
    const { seqs, anchor } = this.snapshot()
    if (!seqs) return
    const there = new Set(messages.filter(isSelectable).map((row) => row.seq))
    const kept = new Set([...seqs].filter((seq) => there.has(seq)))
    this.#choose(kept.size === seqs.size ? seqs : kept, anchor)
  }

  /** Only these stay chosen: they are still to be done. */
  leave = (seqs: readonly number[]) => this.#choose(new Set(seqs), this.snapshot().anchor)

  /** Begins to delete so many of them. */
  beginDeletion = (toDelete: number) => this.change({ deleted: 0, toDelete })

  progress = (deleted: number | undefined) => this.change({ deleted })

  end = () => {
    this.#choosing.abort()
    this.change({ seqs: undefined, anchor: undefined, deleted: undefined })
  }

  #choose(seqs: ReadonlySet<number>, anchor: number | undefined) {
    const isKept = anchor !== undefined && seqs.has(anchor)
    this.change({ seqs, anchor: isKept ? anchor : [...seqs][0] })
  }
}
