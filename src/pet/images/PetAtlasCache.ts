/*
 * Keeps picture bytes in IndexedDB, with a small copy in memory for when the database gives no
 * answer. Reads and writes pass through one helper that opens the database, limits the time and
 * turns failures into undefined. Reading renews an entry's time of use, and adding one drops what
 * exceeds the limits.
 */
import type { IDBPDatabase, IDBPObjectStore } from 'idb'
import { type Clock, inTime, systemClock } from '#platform/clock.ts'
import { lazyDatabase } from '#platform/database.ts'
import { finiteNumber, isRecord } from '#shared/records.ts'
import { type AtlasEntry, atlasEvictionKeys } from './atlasEvictionKeys.ts'

interface PetAtlasRecord {
  data: ArrayBuffer
  mimeType: string
  lastUsed: number
}

interface Limits {
  bytes: number
  entries: number
}

type Records = IDBPObjectStore<unknown, string[], string, 'readwrite'>

const storeName = 'atlases'
const answerMs = 5000
const mostInMemory = 2

/**
 * Accepts the present form alone, with bytes that aren't empty. A missing time reads as 0, which
 * makes the entry the oldest.
 */
function readAtlasRecord(value: unknown): PetAtlasRecord | undefined {
  if (!isRecord(value)) return
  const { data, lastUsed, mimeType } = value
  if (!(data instanceof ArrayBuffer) || !data.byteLength || typeof mimeType !== 'string') return
  return { data, mimeType, lastUsed: finiteNumber(lastUsed) ?? 0 }
}

/** The picture of an entry, also of one that an older version wrote. */
function atlasBlobOf(value: unknown): Blob | undefined {
  const record = readAtlasRecord(value)
  if (record) return new Blob([record.data], { type: record.mimeType })
  // Older entries are either a bare Blob or a record with the Blob in its `blob` field.
  const blob = isRecord(value) && !(value instanceof Blob) ? value.blob : value
  return blob instanceof Blob && blob.size > 0 ? blob : undefined
}

/**
 * Gives a list so that `flatMap` leaves out entries without a usable picture; those count towards
 * no limit and aren't chosen for removal.
 */
function entryOf(key: IDBValidKey, value: unknown): AtlasEntry[] {
  const blob = atlasBlobOf(value)
  if (typeof key !== 'string' || !blob) return []
  const lastUsed = (isRecord(value) && finiteNumber(value.lastUsed)) || 0
  return [{ key, bytes: blob.size, lastUsed }]
}

/**
 * Keeps pictures of pets, those used last longest. Where the phone has no database, the latest two stay in memory;
 * a failure reads as nothing kept.
 */
export class PetAtlasCache {
  /**
   * Ordered from the longest unused to the latest, as a Map keeps the order of insertion.
   */
  readonly #recent = new Map<string, Blob>()
  readonly #open: () => Promise<IDBPDatabase<unknown>>

  constructor(
    name: string,
    private readonly limits: Limits,
    private readonly clock: Clock = systemClock,
  ) {
    this.#open = lazyDatabase<unknown>(name, 1, (database) => {
      if (!database.objectStoreNames.contains(storeName)) database.createObjectStore(storeName)
    })
  }

  async get(key: string): Promise<Blob | undefined> {
    const found = await this.#attempt(async (records) => {
      const value = await records.get(key)
      const record = readAtlasRecord(value)
      if (record) await records.put({ ...record, lastUsed: this.clock.now() }, key)
      return { blob: atlasBlobOf(value), isOld: !record }
    })
    // Covers both a failed database and a missing entry.
    if (!found?.blob) return this.#recent.get(key)
    this.#remember(key, found.blob)
    // Rewrites an older entry in the present form, in a transaction of its own because its bytes
    // must be read first.
    if (found.isOld) await this.#write(key, found.blob)
    return found.blob
  }

  async put(key: string, blob: Blob) {
    this.#remember(key, blob)
    const dropped = await this.#write(key, blob, async (records) => {
      // Both lists come in the order of the keys, so the same index means the same entry. Running
      // in the transaction of the write, this already sees the new picture.
      const [keys, values] = await Promise.all([records.getAllKeys(), records.getAll()])
      const entries = keys.flatMap((key, at) => entryOf(key, values[at]))
      const dropped = atlasEvictionKeys(entries, key, this.limits)
      await Promise.all(dropped.map((old) => records.delete(old)))
      return dropped
    })
    for (const old of dropped ?? []) this.#recent.delete(old)
  }

  async delete(key: string) {
    this.#recent.delete(key)
    await this.#attempt((records) => records.delete(key))
  }

  async clear() {
    this.#recent.clear()
    await this.#attempt((records) => records.clear())
  }

  async #write<Result>(key: string, blob: Blob, then?: (records: Records) => Promise<Result>) {
    // Read before the transaction opens: IndexedDB commits one by itself when it has no request
    // pending, and waiting for a Blob is no request.
    const data = await blob.arrayBuffer().catch(() => undefined)
    if (!data) return undefined
    return this.#attempt(async (records) => {
      await records.put(
        { data, mimeType: blob.type, lastUsed: this.clock.now() } satisfies PetAtlasRecord,
        key,
      )
      return then?.(records)
    })
  }

  #remember(key: string, blob: Blob) {
    // Setting a key that exists would leave it at its old place, so it goes first. With a and b
    // held, adding c gives a, b, c, and the slice picks a for removal.
    this.#recent.delete(key)
    this.#recent.set(key, blob)
    for (const oldest of [...this.#recent.keys()].slice(0, -mostInMemory)) this.#recent.delete(oldest)
  }

  async #attempt<Result>(action: (records: Records) => Promise<Result>): Promise<Result | undefined> {
    try {
      // Opening and the transaction have 5 seconds apiece. Running out of time here gives
      // undefined, like a failure.
      const database = await inTime(this.clock, answerMs, this.#open(), undefined)
      if (!database) return undefined
      const transaction = database.transaction(storeName, 'readwrite')
      const disarm = this.clock.after(answerMs, () => transaction.abort())
      try {
        // Waits for the commit too, so a result means that the changes were stored. Awaiting both
        // together also handles both rejections when the timer aborts the transaction.
        const [result] = await Promise.all([action(transaction.store as Records), transaction.done])
        return result
      } finally {
        disarm()
      }
    } catch {
      return undefined
    }
  }
}

/** The sheets as they came. */
export const petAtlasCache = new PetAtlasCache('tovra-mobile-pet-atlases-v1', {
  bytes: 128 * 1024 * 1024,
  entries: 12,
})

/** The sheets, scaled to what is drawn. */
export const petImageCache = new PetAtlasCache('tovra-mobile-pet-images-v1', {
  bytes: 24 * 1024 * 1024,
  entries: 32,
})
