/** The ids that were added last. */
export class RecentIds {
  readonly #ids = new Set<string>()

  constructor(private readonly most = 128) {}

  has = (id: string) => this.#ids.has(id)

  add(id: string) {
    this.#ids.add(id)
    // A Set keeps the order of insertion, so its first id is the oldest; adding a known id doesn't
    // renew it.
    const [oldest] = this.#ids
    if (this.#ids.size > this.most && oldest !== undefined) this.#ids.delete(oldest)
  }

  delete(id: string) {
    this.#ids.delete(id)
  }
}
