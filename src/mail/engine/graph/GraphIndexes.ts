import type { Clock } from '#platform/clock.ts'
import { emptyGraphIndex, type GraphMailIndex, readGraphIndex } from './graphIndex.ts'

/** Where the indexes lie. Reading fails when there is no such file. */
export interface IndexFolder {
  read(name: string): Promise<string>
  /** Readers see the former text or the new one, never a part. */
  write(name: string, text: string): Promise<void>
  remove(name: string): Promise<void>
  removeAll(): Promise<void>
}

const pauseMs = 10_000
const fileOf = (accountId: string) => `${accountId}.json`

/** The indexes in memory, and a file for each. An index has some megabytes, so that it isn't written more often than needed. */
export class GraphIndexes {
  readonly #loaded = new Map<string, Promise<GraphMailIndex>>()
  /** The write that hasn't begun yet: it takes in whatever changes until then. */
  readonly #waiting = new Map<string, Promise<void>>()
  readonly #last = new Map<string, Promise<void>>()
  readonly #planned = new Map<string, () => void>()

  constructor(
    private readonly folder: IndexFolder,
    private readonly clock: Clock,
  ) {}

  of(accountId: string): Promise<GraphMailIndex> {
    const known = this.#loaded.get(accountId)
    if (known) return known
    const loading = this.folder
      .read(fileOf(accountId))
      .then((text) => readGraphIndex(text, accountId))
      .catch(() => undefined)
      .then((index) => index ?? emptyGraphIndex(accountId))
    this.#loaded.set(accountId, loading)
    return loading
  }

  /** Settles when the file says what the index says now. A full disk is no reason to read no mail. */
  save(accountId: string): Promise<void> {
    this.#unplan(accountId)
    const waiting = this.#waiting.get(accountId)
    if (waiting) return waiting
    const former = this.#last.get(accountId) ?? Promise.resolve()
    const next = former.then(async () => {
      this.#waiting.delete(accountId)
      const index = await this.#loaded.get(accountId)
      if (index) await this.folder.write(fileOf(accountId), JSON.stringify(index)).catch(console.error)
    })
    this.#waiting.set(accountId, next)
    this.#last.set(accountId, next)
    return next
  }

  /** Saves after a while, for what can be fetched again. */
  saveSoon(accountId: string) {
    if (this.#planned.has(accountId)) return
    this.#planned.set(
      accountId,
      this.clock.after(pauseMs, () => void this.save(accountId)),
    )
  }

  #unplan(accountId: string) {
    this.#planned.get(accountId)?.()
    this.#planned.delete(accountId)
  }

  async release(accountId: string | undefined, clear: boolean) {
    const ids = accountId === undefined ? [...this.#loaded.keys()] : [accountId]
    for (const id of ids) {
      if (!clear && this.#planned.has(id)) void this.save(id)
      this.#unplan(id)
      await this.#last.get(id)
      this.#loaded.delete(id)
    }
    if (!clear) return
    await (accountId === undefined ? this.folder.removeAll() : this.folder.remove(fileOf(accountId)))
  }
}
