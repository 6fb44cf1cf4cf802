import { Store } from '../Store.ts'

export interface Page<Row, Cursor> {
  rows: readonly Row[]
  /** Where the next page begins; none after the last one. */
  next?: Cursor
}

export interface PagesView<Row> {
  rows: readonly Row[]
  /** The server has older ones. */
  more: boolean
  isLoading: boolean
  /** There was an answer, be it an empty list. */
  isLoaded: boolean
  /** Why the last load failed; what was there before stays. */
  error: string
  /** What failed was only the next page: all that is here is as new as can be. */
  isNextMissing: boolean
}

interface Parts<Row, Cursor> {
  idOf: (row: Row) => string | number
  /** Nothing once the sign-in has ended; fails with a text for the user. */
  fetch: (cursor?: Cursor) => Promise<Page<Row, Cursor> | undefined>
  /** What was there at the last visit, shown until the first answer. */
  kept?: readonly Row[]
  keep?: (firstRows: readonly Row[]) => void
}

const keptRows = 50

/**
 * A list that grows page by page, newest rows first. Rows are joined by their ids, so that none is missing or twice
 * when some have come or gone between two pages; a failed load takes nothing away.
 */
export class Pages<Row, Cursor = string> extends Store<PagesView<Row>> {
  #next: Cursor | undefined
  /** Grows with each question: what is here, or on its way, may belong to an earlier one. */
  #question = 0
  #shownQuestion = 0
  /** A refresh that was started later overtakes the ones before. */
  #newest = 0
  #loads = 0
  /** What failed last. */
  #again: () => Promise<void>
  readonly #parts: Parts<Row, Cursor>

  constructor(parts: Parts<Row, Cursor>) {
    const rows = parts.kept ?? []
    super({ rows, more: false, isLoading: false, isLoaded: false, error: '', isNextMissing: false })
    this.#parts = parts
    this.#again = this.refresh
  }

  /** Asks for the newest rows; older ones that are here already stay. */
  refresh = () => {
    const number = ++this.#newest
    return this.#load(
      this.refresh,
      () => number === this.#newest,
      (page) => this.#takeFirst(page),
    )
  }

  /**
   * Reads everything again as far as it was read, so that also what is gone from its middle goes. Where the last row
   * has moved on, it is looked for on one more page.
   */
  reload = async () => {
    const number = ++this.#newest
    const { fetch, idOf } = this.#parts
    const isShort = (rows: readonly Row[]) => rows.length < this.snapshot().rows.length
    const lacksLast = (rows: readonly Row[]) => {
      const last = this.snapshot().rows.at(-1)
      return last !== undefined && !rows.some((row) => idOf(row) === idOf(last))
    }
    const read = async () => {
      let page = await fetch()
      const readOn = async () => {
        if (page?.next === undefined) return
        const more = await fetch(page.next)
        page = more && { ...more, rows: joined(page.rows, more.rows, idOf) }
      }
      // A further page may have come meanwhile.
      while (page?.next !== undefined && isShort(page.rows)) await readOn()
      // New rows have pushed the last one down.
      if (page && lacksLast(page.rows)) await readOn()
      return page
    }
    await this.#load(
      this.reload,
      () => number === this.#newest,
      ({ next, rows }) => {
        this.#next = next
        this.#show(rows)
        this.change({ more: next !== undefined })
      },
      read,
    )
  }

  /** Another question, such as a search, comes with the next refresh. Rows stay until its answer, and then make room. */
  askOther = () => {
    this.#question++
    this.#newest++
    this.#next = undefined
    this.#loads = 0
    this.#again = this.refresh
    this.change({ more: false, isLoading: false, isLoaded: false, error: '', isNextMissing: false })
  }

  /** Asks another question at once, with nothing in sight until its answer. */
  restart = () => {
    this.askOther()
    this.change({ rows: [] })
    return this.refresh()
  }

  loadMore = async () => {
    const from = this.#next
    if (from === undefined || this.snapshot().isLoading) return
    const question = this.#question
    // A refresh meanwhile may have led to another place.
    const isNext = () => this.#next === from && this.#question === question
    await this.#load(
      this.loadMore,
      isNext,
      (page) => this.#takeNext(page),
      () => this.#parts.fetch(from),
    )
  }

  /** Asks again for what didn't come. */
  retry = () => this.#again()

  /** Changes rows here, before the server tells of it. */
  edit(change: (rows: readonly Row[]) => readonly Row[]) {
    this.#show(change(this.snapshot().rows))
  }

  async #load(
    again: () => Promise<void>,
    isWanted: () => boolean,
    take: (page: Page<Row, Cursor>) => void,
    read = () => this.#parts.fetch(),
  ) {
    const question = this.#question
    const isNext = again === this.loadMore
    this.#loads++
    this.change({ isLoading: true })
    try {
      const page = await read()
      if (page && isWanted()) {
        take(page)
        // Older rows don't bring what is missing of the newest.
        const hasComeBack = !isNext || this.snapshot().isNextMissing
        this.change({ isLoaded: true, ...(hasComeBack && { error: '', isNextMissing: false }) })
      }
    } catch (error) {
      if (isWanted()) {
        this.#again = again
        const text = error instanceof Error ? error.message : String(error)
        this.change({ error: text, isNextMissing: isNext })
      }
    }
    if (question !== this.#question) return
    this.#loads--
    this.change({ isLoading: this.#loads > 0 })
  }

  #takeFirst({ rows, next }: Page<Row, Cursor>) {
    const { rows: known, isLoaded } = this.snapshot()
    const ids = this.#idsOf(rows)
    const lastShared = known.findLastIndex((row) => ids.has(this.#parts.idOf(row)))
    // Between the first page and rows that it doesn't reach there may be others that never came.
    const isSame = this.#shownQuestion === this.#question
    const older = isSame && next !== undefined && lastShared >= 0 ? known.slice(lastShared + 1) : []
    this.#shownQuestion = this.#question
    if (older.length === 0 || !isLoaded) this.#next = next
    this.#show([...rows, ...older])
    this.change({ more: this.#next !== undefined })
  }

  #takeNext({ rows, next }: Page<Row, Cursor>) {
    this.#next = next
    this.#show(joined(this.snapshot().rows, rows, this.#parts.idOf))
    this.change({ more: next !== undefined })
  }

  #idsOf = (rows: readonly Row[]) => new Set(rows.map(this.#parts.idOf))

  #show(rows: readonly Row[]) {
    this.change({ rows })
    this.#parts.keep?.(rows.slice(0, keptRows))
  }
}

/** A row that stands in both has moved on. */
function joined<Row>(known: readonly Row[], next: readonly Row[], idOf: (row: Row) => string | number) {
  const ids = new Set(next.map(idOf))
  return [...known.filter((row) => !ids.has(idOf(row))), ...next]
}
