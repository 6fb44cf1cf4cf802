/*
 * Stores texts in IndexedDB and uses the small key-value store for what the database refuses and
 * for copies left from earlier. A read looks for a late copy first, then in the database, then for
 * an earlier copy, which it moves over. The tasks of one storage run in turn, while a change also
 * holds a transaction against other windows. Without IndexedDB the small store does all the work.
 */
import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from './json.ts'
import { oneAfterAnother } from './oneAfterAnother.ts'
import { filledText } from './records.ts'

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
  /**
   * Null marks a removed text, whereas a missing row means the database never had one and the
   * small store may be asked.
   */
  entries: { key: string; value: string | null }
}

const outboxStoreName = 'entries'

/** Ends the key in the small store of a text that a full phone didn't take into its database. */
const late = '|late'

export function createOutboxStorage(small: KeyValueStore): OutboxStorage {
  if (!globalThis.indexedDB) return overKeyValue(small)
  const open = lazyDatabase<Schema>('tovra-browser-outbox', 1, (database) => {
    if (!database.objectStoreNames.contains(outboxStoreName)) database.createObjectStore(outboxStoreName)
  })
  // The wrapper tells a late removal from no late copy: "[]" gives an object with text undefined,
  // and a missing key gives undefined.
  const lateText = (key: string) => {
    const kept = parseJson(small.get(key + late) ?? '')
    return Array.isArray(kept) ? { text: filledText(kept[0]) } : undefined
  }
  const write = async (key: string, value: string | null, put: () => Promise<unknown>) => {
    try {
      await put()
    } catch (error) {
      // The error reaches the caller only if the small store refuses the text too.
      if (!small.set(key + late, JSON.stringify(value === null ? [] : [value]))) throw error
      return
    }
    // The copies go only once the put has succeeded; removed earlier, a failure could lose the
    // text.
    small.remove(key)
    small.remove(key + late)
  }
  const put = (key: string, value: string | null) =>
    write(key, value, async () => (await open()).put(outboxStoreName, value, key))
  // A task must not call the methods returned below: it would wait for a turn that comes only
  // after its own end. That is why they share put and write.
  const inTurn = oneAfterAnother()
  return {
    get: (key) =>
      inTurn(async () => {
        const lately = lateText(key)
        if (lately) return lately.text
        const stored = await (await open()).get(outboxStoreName, key)
        if (stored !== undefined) return stored ?? undefined
        const earlier = small.get(key)
        if (earlier !== undefined) await put(key, earlier)
        return earlier
      }),
    set: (key, value) => inTurn(() => put(key, value)),
    // The empty mark keeps an old copy in the small store from coming back.
    remove: (key) => inTurn(() => put(key, null)),
    change: (key, edit) =>
      inTurn(async () => {
        // Reading and writing share one transaction, so another window's change waits. Nothing
        // else may be awaited in between, as an idle transaction commits by itself; edit is
        // therefore synchronous.
        const { done, store } = (await open()).transaction(outboxStoreName, 'readwrite')
        const stored = await store.get(key)
        const lately = lateText(key)
        const known = lately ? lately.text : stored === undefined ? small.get(key) : (stored ?? undefined)
        const value = edit(known) ?? null
        // Waiting for done as well catches a failure that shows only on commit.
        await write(key, value, () => Promise.all([store.put(value, key), done]))
      }),
    removeAll: (isOne) =>
      inTurn(async () => {
        // Small copies go first, under both forms of key: "a|late" is judged as "a". With them
        // gone, the rows can be deleted without leaving a null mark.
        for (const key of small.keys())
          if (isOne(key.endsWith(late) ? key.slice(0, -late.length) : key)) small.remove(key)
        const database = await open()
        for (const key of (await database.getAllKeys(outboxStoreName)).filter(isOne))
          await database.delete(outboxStoreName, key)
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
    // Nothing is awaited between reading and writing, so no other task of this window can come
    // between.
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
