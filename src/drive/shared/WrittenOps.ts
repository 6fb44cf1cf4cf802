/**
 * A change waits, is under way, and is taken once the relay has said so; after any other end it waits again or is
 * refused. When the relay's item shows it, it is let go, or remembered for a while: what somebody then writes over
 * without having seen it waits again. One is adrift as long as its place is deleted, or written over by others.
 */
type State = 'adrift' | 'refused' | 'remembered' | 'taken' | 'underWay' | 'waiting'

interface Row<Op> {
  op: Op
  state: State
  /** Since when the relay's item has shown it. */
  arrivedAt?: number | undefined
  /** It was sent before, so that all of it or a part may be there. */
  mayHaveArrived?: true
  /** How often it was written over unseen. */
  losses?: number
}

/** So long somebody may go on writing in an item that they see as it was before. */
const overlapMs = 5_000

/** What was there for less than that, nobody has seen and taken away. */
const noticingMs = 1_500

/** Two who take each other's words away again and again don't do so for ever. */
const mostLosses = 5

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
   * people have seen it last. Only what was sent before may be there.
   */
  remaining: (op: Op, item: Item, shown: Item, mayBeThere: boolean) => Op | undefined
  /** The words of a change that has no place in the item any more, or none that it knows. */
  adrift?: (op: Op, item: Item) => string
  /**
   * What is left to send of a change that the relay has taken, but that somebody may have written over without having
   * seen it; with those that were written here after it.
   */
  lost?: (op: Op, item: Item, later: readonly Op[], signs: SeenSigns) => Op | undefined
}

/** What tells whether others have seen a change. */
export interface SeenSigns {
  /** It was there long enough. */
  hadTime: boolean
  /** It was written over before, and has come back since. */
  cameBack: boolean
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
  stuck = () => this.#rows.filter(isStuck).map(({ op }) => op)

  isWaiting = () => this.#rows.some(({ state }) => state === 'waiting')

  isUnsent = () => this.#rows.some(({ state }) => state === 'underWay' || state === 'waiting')

  /** Each stays a change of its own: it knows nothing of those that were written here. */
  takeOver(ops: readonly Op[]) {
    this.#set([
      ...this.#rows,
      ...ops.map((op) => ({ op, state: 'waiting' as const, mayHaveArrived: true as const })),
    ])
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
    const doubt = state === 'waiting' && { mayHaveArrived: true as const }
    const rows = this.#rows.map((row) => (row.state === 'underWay' ? { ...row, state, ...doubt } : row))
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

  /**
   * The relay has answered with its item; when it was asked, at `askedAt`, it had taken the changes in `included`. Those
   * that somebody has written over unseen wait once more.
   */
  sendLostAgain(loaded: Item, included: readonly Op[], askedAt: number) {
    const { apply, lost, merge } = this.rules
    let item = loaded
    const rows = this.#rows.flatMap((row, at): Row<Op>[] => {
      if (row.state !== 'remembered' && !included.includes(row.op)) return [row]
      const { arrivedAt = this.now(), losses = 0 } = row
      if (!lost || arrivedAt + overlapMs < this.now() || losses > mostLosses) return []
      const later = this.#rows.slice(at + 1)
      const laterOps = later.map((next) => next.op)
      const signs = { hadTime: askedAt - arrivedAt > noticingMs, cameBack: losses > 0 }
      const op = lost(row.op, item, laterOps, signs)
      if (!op) return [{ ...row, state: 'remembered', arrivedAt }]
      // What was sent meanwhile has written over whatever was there then, and brings these words with it.
      const isNewer = (next: Row<Op>) => isSent(next) && !included.includes(next.op)
      if (later.some((next) => isNewer(next) && merge(row.op, next.op)))
        return [{ ...row, arrivedAt: undefined }]
      item = apply(item, op)
      return [{ op, state: 'waiting', mayHaveArrived: true, losses: losses + 1 }]
    })
    this.#set(rows)
  }

  /**
   * The relay's item with all that was written. What it shows already is let go, if it is sure to be the newest: a
   * change that got no answer may have come after it. One that came before has to be remembered as if it had got one.
   */
  layOver(loaded: Item, isSure: boolean): Item {
    const { adrift, apply, lost, remaining } = this.rules
    let item = loaded
    const rows = this.#rows.flatMap((row): Row<Op>[] => {
      if (row.state === 'remembered') return [row]
      if (isHere(row) && adrift?.(row.op, item))
        return [row.state === 'adrift' ? row : { ...row, state: 'adrift' }]
      const state = row.state === 'adrift' ? 'waiting' : row.state
      const mayBeThere = row.mayHaveArrived === true
      const op = isSent(row) || !isSure ? row.op : remaining(row.op, item, this.#shown ?? loaded, mayBeThere)
      if (!op && row.mayHaveArrived && lost) return [{ ...row, state: 'remembered', arrivedAt: this.now() }]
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
      if (op && older.mayHaveArrived && this.rules.lost) break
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
