const mostRunning = 2
const mostRounds = 2

/** Fetches the newest message of chats that get one while they are closed, so that it is there when they open. */
export class RowHints {
  /** Which message each running fetch is to end with. */
  readonly #targets = new Map<string, number>()

  constructor(private readonly fetch: (conv: string, seq: number) => Promise<void>) {}

  /** In a burst only the first few are fetched: it only spares a moment's wait. */
  async hint(conv: string, seq: number) {
    const target = this.#targets.get(conv)
    if (target !== undefined) return void this.#targets.set(conv, Math.max(target, seq))
    if (this.#targets.size >= mostRunning) return
    this.#targets.set(conv, seq)
    for (let round = 0, fetched = 0; round < mostRounds; round++) {
      const newest = this.#targets.get(conv)!
      if (newest === fetched) break
      fetched = newest
      await this.fetch(conv, newest)
    }
    this.#targets.delete(conv)
  }
}
