import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { oneAfterAnother } from './oneAfterAnother.ts'

/** Keeps texts that are too many or too long for the page's small store. */
export interface OutboxStorage {
  get(key: string): Promise<string | undefined>
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
  /** Changes a text in one go, whatever other windows of the app do meanwhile. */
  change(key: string, edit: (value: string | undefined) => string | undefined): Promise<void>
  /** Removes every text whose key is one of those. */
  removeAll(isOne: (key: string) => boolean): Promise<void>
}

interface Schema extends DBSchema {
  entries: { key: string; value: string | null }
}

const outboxStoreName = 'entries'

export function createOutboxStorage(small: KeyValueStore): OutboxStorage {
  if (!globalThis.indexedDB) return overKeyValue(small)
  const open = lazyDatabase<Schema>('tovra-browser-outbox', 1, (database) => {
    if (!database.objectStoreNames.contains(outboxStoreName)) database.createObjectStore(outboxStoreName)
  })
  const write = async (key: string, value: string | null) => {
    await (await open()).put(outboxStoreName, value, key)
    small.remove(key)
  }
  const inTurn = oneAfterAnother()
  return {
    get: (key) =>
      inTurn(async () => {
        const stored = await (await open()).get(outboxStoreName, key)
        if (stored !== undefined) return stored ?? undefined
        const earlier = small.get(key)
        if (earlier !== undefined) await write(key, earlier)
        return earlier
      }),
    set: (key, value) => inTurn(() => write(key, value)),
    // The empty mark keeps an old copy in the small store from coming back.
    remove: (key) => inTurn(() => write(key, null)),
    change: (key, edit) =>
      inTurn(async () => {
        const { done, store } = (await open()).transaction(outboxStoreName, 'readwrite')
        const stored = await store.get(key)
        await store.put(edit(stored === undefined ? small.get(key) : (stored ?? undefined)) ?? null, key)
        await done
        small.remove(key)
      }),
    removeAll: (isOne) =>
      inTurn(async () => {
        const database = await open()
        const keys = new Set([...(await database.getAllKeys(outboxStoreName)), ...small.keys()])
        for (const key of [...keys].filter(isOne)) {
          await database.delete(outboxStoreName, key)
          small.remove(key)
        }
      }),
  }
}

function overKeyValue(store: KeyValueStore): OutboxStorage {
  const set = async (key: string, value: string) => {
    if (!store.set(key, value)) throw new Error('Outbox storage unavailable')
  }
  return {
    get: async (key) => store.get(key),
    set,
    remove: async (key) => store.remove(key),
    async change(key, edit) {
      const value = edit(store.get(key))
      if (value === undefined) store.remove(key)
      else await set(key, value)
    },
    async removeAll(isOne) {
      for (const key of store.keys().filter(isOne)) store.remove(key)
    },
  }
}

export const outboxStorage = createOutboxStorage(keyValue)
