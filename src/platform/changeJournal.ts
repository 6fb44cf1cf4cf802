import type { DBSchema } from 'idb'
import { patientDatabase } from './database.ts'

/** What became of an entry of the small store; one that was removed has neither key nor value any more. */
export interface Change {
  /** `nameOf` its key. */
  name: string
  entry?: { key: string; value: string }
  /** When, in milliseconds; a later change always has a larger number. */
  at: number
}

interface JournalSchema extends DBSchema {
  changes: { key: [name: string, at: number]; value: Change; indexes: { at: number } }
}

/** Keys have people in them, who may not want to be remembered. */
export function nameOf(key: string) {
  let hash = 14695981039346656037n
  for (let at = 0; at < key.length; at++)
    hash = BigInt.asUintN(64, (hash ^ BigInt(key.charCodeAt(at))) * 1099511628211n)
  return hash.toString(36)
}

/** Browsers take a minute to have the small store on disk, and several for one that changes much. */
const keptMs = 30 * 60_000
const betweenCleaningsMs = 60_000

/** The small store's latest changes, on disk at once. Where there is no database it stays empty. */
export class ChangeJournal {
  readonly #database
  /** Not handed to the database yet, the latest for each key. */
  readonly #fresh = new Map<string, Change>()
  #isOpening = false
  #cleanedAt = 0

  constructor(name = 'tovra_changes') {
    this.#database = patientDatabase<JournalSchema>(name, 1, (database) => {
      const changes = database.createObjectStore('changes', { keyPath: ['name', 'at'] })
      changes.createIndex('at', 'at')
    })
  }

  /** What was changed after that moment, in its order. */
  since = async (at: number): Promise<Change[]> =>
    (await this.#database()).getAllFromIndex('changes', 'at', IDBKeyRange.lowerBound(at, true))

  /** All changes of one moment are kept together or not at all. */
  add(change: Change) {
    this.#fresh.set(change.name, change)
    if (this.#isOpening) return
    this.#isOpening = true
    const failed = () => {
      // What is left goes with the next change.
      this.#isOpening = false
    }
    queueMicrotask(() => this.#write().catch(failed))
  }

  async #write() {
    const database = await this.#database()
    this.#isOpening = false
    const changes = [...this.#fresh.values()]
    this.#fresh.clear()
    const { store, done } = database.transaction('changes', 'readwrite')
    const written = changes.flatMap((change) => [
      // Whatever was there before is forgotten, whichever window had written it.
      store.delete(IDBKeyRange.bound([change.name], [change.name, change.at])),
      store.put(change),
    ])
    store.transaction.commit()
    await Promise.all([...written, done])
    const latest = Math.max(...changes.map(({ at }) => at))
    if (latest > this.#cleanedAt + betweenCleaningsMs) {
      this.#cleanedAt = latest
      await this.#clean(latest - keptMs)
    }
  }

  async #clean(until: number) {
    const { store, done } = (await this.#database()).transaction('changes', 'readwrite')
    const old = await store.index('at').getAllKeys(IDBKeyRange.upperBound(until))
    await Promise.all([...old.map((key) => store.delete(key)), done])
  }
}
