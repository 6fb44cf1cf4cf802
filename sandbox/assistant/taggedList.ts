/*
 * Numbers each change to a set of rows, so that a reader who shows its last etag gets only what
 * came later. put and remove raise one shared version and note it per id. An etag from another
 * instance, or without a usable version, brings the whole list.
 */
import { randomUUID } from 'node:crypto'

/** A list that tells what changed since a phone last read it. */
export class TaggedList<Row extends { id: string }> {
  readonly #epoch = randomUUID().slice(0, 8)
  readonly #rows = new Map<string, Row>()
  /** For each id, removed ones too, the version that touched it last. */
  readonly #touched = new Map<string, number>()
  #version = 0

  get rows() {
    return [...this.#rows.values()]
  }

  get(id: string) {
    return this.#rows.get(id)
  }

  put(row: Row) {
    this.#rows.set(row.id, row)
    this.#touched.set(row.id, ++this.#version)
  }

  remove(id: string) {
    if (this.#rows.delete(id)) this.#touched.set(id, ++this.#version)
  }

  /**
   * After put a, put b and remove a the version is 3; a reader at 2 gets an empty upsert and a in
   * remove.
   */
  changesSince(etag: string | undefined, view: (row: Row) => object) {
    const current = this.#etag(this.#version)
    if (etag === current) return { etag, unchanged: true }
    const version = etag?.startsWith(`${this.#epoch}-`)
      ? Number(etag.slice(this.#epoch.length + 1))
      : Number.NaN
    if (!(version < this.#version)) return { etag: current, items: this.rows.map(view) }
    const touched = [...this.#touched].filter(([, at]) => at > version).map(([id]) => id)
    return {
      etag: current,
      base: etag,
      upsert: this.rows.filter(({ id }) => touched.includes(id)).map(view),
      remove: touched.filter((id) => !this.#rows.has(id)),
    }
  }

  #etag(version: number) {
    return `${this.#epoch}-${version}`
  }
}
