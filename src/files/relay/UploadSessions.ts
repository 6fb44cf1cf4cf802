/*
 * Keeps a list of unfinished uploads as one JSON text under a single key of the store. Nothing is
 * held in memory: each lookup or change reads the list afresh, and a change writes the whole of it
 * back or removes the key once no row is left.
 */
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

const storageKey = 'tovra.im.uploads'
const most = 50

interface Session {
  key: string
  uploadId: string
  base: string
  size: number
  /** The next part to send. */
  seq: number
}

const isSession = (value: unknown): value is Session =>
  isRecord(value) &&
  [value.key, value.uploadId, value.base].every((text) => typeof text === 'string') &&
  Number.isSafeInteger(value.size) &&
  Number.isSafeInteger(value.seq)

/** How far uploads have got that were given a name, so that they go on after a restart of the app. */
export class UploadSessions {
  constructor(private readonly store: KeyValueStore) {}

  find(key: string, base: string, size: number) {
    // A row with the same key but another base or size doesn't count as this upload.
    return this.#list().find((row) => row.key === key && row.base === base && row.size === size)
  }

  keep(session: Session) {
    // The renewed session goes to the end, so with 51 rows `slice` drops the one that was kept
    // longest ago.
    this.#write([...this.#others(session.key), session].slice(-most))
  }

  drop(key: string) {
    const others = this.#others(key)
    if (others.length) this.#write(others)
    else this.store.remove(storageKey)
  }

  #others = (key: string) => this.#list().filter((row) => row.key !== key)

  #write(sessions: readonly Session[]) {
    this.store.set(storageKey, JSON.stringify(sessions))
  }

  #list() {
    const stored = parseJson(this.store.get(storageKey) ?? '')
    return Array.isArray(stored) ? stored.filter(isSession) : []
  }
}
