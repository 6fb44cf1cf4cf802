import { isRecord } from '../records.ts'

type Row = Record<string, unknown>

/** A copy of a computer's list, of which only changes are fetched. */
export class EtagListStore {
  #etag: string | undefined
  #rows: readonly Row[] = []

  /** The parameters that ask for the changes. */
  request = () => ({ delta: this.#etag === undefined ? {} : { etag: this.#etag } })

  reset() {
    this.#hold([], undefined)
  }

  /** The list after this reply; nothing, and no change here, when the reply doesn't fit. */
  apply(reply: unknown): readonly Row[] | undefined {
    if (isRowList(reply)) return this.#hold(reply, undefined)
    if (!isRecord(reply)) return
    const { etag, unchanged, items, upsert, remove, base } = reply
    if (typeof etag !== 'string' || etag === '') return
    if (unchanged === true) return etag === this.#etag ? this.#rows : undefined
    if (isRowList(items)) return this.#hold(sortNewestFirst(items), etag)
    if (!isRowList(upsert) || !Array.isArray(remove) || typeof base !== 'string') return
    if (base !== this.#etag) return etag === this.#etag ? this.#rows : undefined

    const removed = new Set<unknown>(remove)
    const byId = new Map(this.#rows.filter(({ id }) => !removed.has(id)).map((row) => [row.id, row]))
    for (const row of upsert) byId.set(row.id, row)
    return this.#hold(sortNewestFirst([...byId.values()]), etag)
  }

  #hold(rows: readonly Row[], etag: string | undefined) {
    this.#etag = etag
    this.#rows = rows
    return rows
  }
}

const isRowList = (value: unknown): value is Row[] => Array.isArray(value) && value.every(isRecord)

function sortNewestFirst<Item extends object>(rows: readonly Item[]): Item[] {
  const time = (row: { createdAt?: unknown }) => (typeof row.createdAt === 'number' ? row.createdAt : 0)
  return [...rows].sort((a, b) => time(b) - time(a))
}
