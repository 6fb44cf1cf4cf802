const mostRunning = 2
const mostRounds = 2

/** Fetches the newest message of chats that get one while they are closed, so that it is there when they open. */
export class RowHintFetcher {
  /** Which message each running fetch is to end with. */
  readonly #targets = new Map<string, number>()

  constructor(private readonly fetch: (conv: string, seq: number) => Promise<boolean>) {}

  /** In a burst only the first few are fetched. False when the newest isn't there after that. */
  async hint(conv: string, seq: number): Promise<boolean> {
    const target = this.#targets.get(conv)
    if (target !== undefined) {
      this.#targets.set(conv, Math.max(target, seq))
      return true
    }
    if (this.#targets.size >= mostRunning) return false
    this.#targets.set(conv, seq)
    let fetched = 0
    let isThere = false
    for (let round = 0; round < mostRounds && this.#targets.get(conv) !== fetched; round++) {
      fetched = this.#targets.get(conv)!
      isThere = await this.fetch(conv, fetched)
    }
    isThere &&= this.#targets.get(conv) === fetched
    this.#targets.delete(conv)
    return isThere
  }
}
