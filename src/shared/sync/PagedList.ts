import { Store } from '../Store.ts'

export interface Page<Row> {
  rows: readonly Row[]
  nextCursor?: string
}

export interface PagedRows<Row> {
  rows: readonly Row[]
  /** The server has a further page. */
  more: boolean
  loading: boolean
  /** Empty when the last load went well. */
  error: string
}

/**
 * A list that grows page by page. Each load reads all shown pages anew, so that nothing is missing or twice when
 * rows have moved meanwhile. A load that was started later overtakes the ones before.
 */
export class PagedList<Row> extends Store<PagedRows<Row>> {
  #pages = 1
  #newest = 0

  constructor(private readonly fetchPage: (cursor?: string) => Promise<Page<Row>>) {
    super({ rows: [], more: false, loading: true, error: '' })
  }

  /** Reads everything again; `reset` goes back to the first page. */
  load = ({ reset = false } = {}) => {
    if (reset) this.#pages = 1
    this.change({ loading: true, error: '' })
    return this.#load(false)
  }

  morePages = () => {
    this.#pages++
    return this.load()
  }

  retry = () => this.load()

  /** What fails here changes nothing on screen. */
  silentRefresh = () => this.#load(true)

  async #load(silent: boolean) {
    const number = ++this.#newest
    try {
      const rows: Row[] = []
      let cursor: string | undefined
      for (let page = 0; page < this.#pages; page++) {
        const next = await this.fetchPage(cursor)
        if (number !== this.#newest) return
        rows.push(...next.rows)
        cursor = next.nextCursor
        if (!cursor) break
      }
      this.change({ rows, more: cursor !== undefined && cursor !== '', loading: false, error: '' })
    } catch (error) {
      if (number !== this.#newest) return
      if (silent && !this.snapshot().loading) return
      this.change({ rows: [], more: false, loading: false, error: String(error) })
    }
  }
}
