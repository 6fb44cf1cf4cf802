import { Store } from '#shared/Store.ts'

export interface MessageSelectionView {
  /** Chosen messages by their places; none while nothing is being selected. */
  seqs: ReadonlySet<number> | undefined
  /** Where a range begins. */
  anchor: number | undefined
}

/** The messages of a chat that the user has chosen, to forward or delete them together. */
export class MessageSelection extends Store<MessageSelectionView> {
  constructor() {
    super({ seqs: undefined, anchor: undefined })
  }

  begin = (seq: number) => this.change({ seqs: new Set([seq]), anchor: seq })

  toggle = (seq: number) => {
    const seqs = new Set(this.snapshot().seqs)
    if (!seqs.delete(seq)) seqs.add(seq)
    this.change({ seqs })
  }

  end = () => this.change({ seqs: undefined, anchor: undefined })
}
