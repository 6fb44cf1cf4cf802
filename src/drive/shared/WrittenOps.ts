interface Row<Op> {
  op: Op
  /**
   * One that the relay's item shows is remembered for a while, for somebody may not have seen it yet. One is adrift
   * whose place was deleted, or written over by somebody else.
   */
  state: 'adrift' | 'refused' | 'shown' | 'taken' | 'underWay' | 'waiting'
  until?: number
  /** It was sent before, and may have arrived. */
  isOpen?: true
}

/** So long somebody may go on writing in an item that they see as it was before. */
const overlapMs = 5_000

/** What was there for less than that, nobody has seen and deleted. */
const noticingMs = 1_500

const isSent = ({ state }: Row<unknown>) => state === 'taken' || state === 'underWay'
const isStuck = ({ state }: Row<unknown>) => state === 'adrift' || state === 'refused'
const isHere = (row: Row<unknown>) => row.state === 'waiting' || isStuck(row)

/** What a table or a document does with changes. */
export interface OpRules<Item, Op> {
  /** The item as it will be once the relay has taken the change. */
  apply: (item: Item, op: Op) => Item
  /** One change in place of two, if the newer makes the older needless. */
  merge: (older: Op, newer: Op) => Op | undefined
  /**
   * What is left to send of a change, now that the item is this one: nothing if it shows it already. `shown` is how
   * people have seen it last.
   */
  remaining: (op: Op, item: Item, shown: Item) => Op | undefined
  /** The words of a change that has no place in the item any more, or none that it knows. */
  adrift?: (op: Op, item: Item) => string
  /**
   * The same for a change that the relay has taken, but that somebody may have written over without having seen it;
   * with those that were written here after it. `wasSeen` says that others have had the time to see it.
   */
  lost?: (op: Op, item: Item, later: readonly Op[], wasSeen: boolean) => Op | undefined
}

/** What somebody has written and the relay's item doesn't show yet, in its order. */
export class WrittenOps<Item, Op> {
  #rows: readonly Row<Op>[] = []
  #shown: Item | undefined

  constructor(
    private readonly rules: OpRules<Item, Op>,
    /** Stores what the relay hasn't taken, so that it outlives the page. */
    private readonly keep: (ops: readonly Op[]) => void,
    private readonly now: () => number,
  ) {}

  /** Those that the relay has taken, but that its item doesn't show yet. */
  taken = () => this.#rows.filter(({ state }) => state === 'taken').map(({ op }) => op)

  /** Those that the relay doesn't take, or that have no place there any more. */
  refused = () => this.#rows.filter(isStuck).map(({ op }) => op)

  isWaiting = () => this.#rows.some(({ state }) => state === 'waiting')

  isUnsent = () => this.#rows.some(({ state }) => state === 'underWay' || state === 'waiting')

  /** Each stays a change of its own: it knows nothing of those that were written here. */
  takeOver(ops: readonly Op[]) {
    this.#set([...this.#rows, ...ops.map((op) => ({ op, state: 'waiting' as const, isOpen: true as const }))])
  }

  add(op: Op) {
    this.#set(this.#joined(this.#rows, { op, state: 'waiting' }))
  }

  /** Marks the next as being on their way: all that wait, or only the first. */
  begin(only?: 'first'): readonly Op[] {
    const waiting = this.#rows.filter(({ state }) => state === 'waiting')
    const next = only ? waiting.slice(0, 1) : waiting
    this.#rows = this.#rows.map((row) => (next.includes(row) ? { ...row, state: 'underWay' } : row))
    return next.map(({ op }) => op)
  }

  /** What became of those on their way. */
  end(state: 'refused' | 'taken' | 'waiting') {
    const isOpen = state === 'waiting' && { isOpen: true as const }
    const rows = this.#rows.map((row) => (row.state === 'underWay' ? { ...row, state, ...isOpen } : row))
    this.#set(rows.reduce(this.#joined, []))
  }

  /** Those that were refused may be tried again. One that is adrift waits until the item has a place for it. */
  again() {
    this.#rows = this.#rows.map((row) => (row.state === 'refused' ? { ...row, state: 'waiting' } : row))
  }

  drop(ops: readonly Op[]) {
    this.#set(this.#rows.filter(({ op }) => !ops.includes(op)))
  }

  forget() {
    this.#set([])
  }

  store() {
    this.keep(this.#rows.filter((row) => isHere(row) || row.state === 'underWay').map(({ op }) => op))
  }

  /** The relay has sent its item anew; it had taken the changes in `over` by then. */
  arrived(loaded: Item, over: readonly Op[]) {
    const { apply, lost, merge } = this.rules
    let item = loaded
    const rows = this.#rows.flatMap((row, at): Row<Op>[] => {
      if (row.state !== 'shown' && !over.includes(row.op)) return [row]
      const until = row.until ?? this.now() + overlapMs
      if (!lost || until < this.now()) return []
      const later = this.#rows.slice(at + 1)
      // What was sent meanwhile has written over whatever was there then.
      const isNewer = (next: Row<Op>) => isSent(next) && !over.includes(next.op)
      if (later.some((next) => isNewer(next) && merge(row.op, next.op))) return [row]
      const laterOps = later.map((next) => next.op)
      const wasSeen = row.state === 'shown' && until - this.now() < overlapMs - noticingMs
      const op = lost(row.op, item, laterOps, wasSeen)
      if (!op) return [{ op: row.op, state: 'shown', until }]
      item = apply(item, op)
      return [{ op, state: 'waiting', until }]
    })
    this.#set(rows)
  }

  /**
   * The relay's item with all that was written. What it shows already is let go, if it is sure to be the newest: a
   * change that got no answer may have come after it. One that came before has to be remembered as if it had got one.
   */
  over(loaded: Item, isSure: boolean): Item {
    const { adrift, apply, lost, remaining } = this.rules
    let item = loaded
    const rows = this.#rows.flatMap((row): Row<Op>[] => {
      if (row.state === 'shown') return [row]
      if (isHere(row) && adrift?.(row.op, item))
        return [row.state === 'adrift' ? row : { ...row, state: 'adrift' }]
      const state = row.state === 'adrift' ? 'waiting' : row.state
      const left = isSent(row) ? row.op : remaining(row.op, item, this.#shown ?? loaded)
      const op = left ?? (isSure ? undefined : row.op)
      if (!op && row.isOpen && lost) return [{ op: row.op, state: 'shown', until: this.now() + overlapMs }]
      if (!op) return []
      item = apply(item, op)
      return [op === row.op && state === row.state ? row : { ...row, op, state }]
    })
    this.#set(rows)
    this.#shown = item
    return item
  }

  /** A change joins an older one that is still here, so that the older never arrives after the newer. */
  readonly #joined = (rows: readonly Row<Op>[], row: Row<Op>): readonly Row<Op>[] => {
    if (!isHere(row)) return [...rows, row]
    for (const older of rows.filter(isHere).reverse()) {
      const op = this.rules.merge(older.op, row.op)
      // In a text, one that goes out again is looked for by itself, for parts of the newer may have arrived.
      if (op && (older.until !== undefined || (older.isOpen && this.rules.lost))) break
      if (op) return rows.map((one) => (one === older ? { op, state: row.state } : one))
    }
    return [...rows, row]
  }

  #set(rows: readonly Row<Op>[]) {
    if (rows.length === this.#rows.length && rows.every((row, at) => row === this.#rows[at])) return
    this.#rows = rows
    this.store()
  }
}
