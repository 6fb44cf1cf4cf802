import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { isImageComplete } from '#shared/media/imageComplete.ts'
import { isRecord } from '#shared/records.ts'
import type { ResponseShelf } from '../ResponseShelf.ts'
import { StoredRows } from '../StoredRows.ts'
import { isForeignPageFile } from './isForeignPageFile.ts'

const imMediaKinds = ['image', 'video', 'voice', 'doc'] as const
export type ImMediaKind = (typeof imMediaKinds)[number]

interface KeptFile {
  id: string
  kind: ImMediaKind
  size: number
  at: number
}

interface Usage {
  count: number
  bytes: number
}

export interface ImMediaStats extends Usage {
  byKind: Record<ImMediaKind, Usage>
  oldestAt: number | null
  newestAt: number | null
}

/** How exactly the index knows when a file was last used. */
const notedForMs = 3_600_000
const fullKey = 'tovra.im.media.full'
const pathOf = (fileId: string) => `/im/${encodeURIComponent(fileId)}`

function readKeptFile(value: unknown): KeptFile | undefined {
  const { id, kind, size, at } = isRecord(value) ? value : {}
  if (typeof id !== 'string' || typeof size !== 'number' || typeof at !== 'number') return undefined
  return { id, kind: imMediaKinds.find((known) => known === kind) ?? 'image', size, at }
}

interface Surroundings {
  shelf: ResponseShelf
  store?: KeyValueStore
  now?: () => number
}

/**
 * Files of chats by their ids, kept on the phone until the user clears them or signs out. A file is fetched once, and
 * whatever its storage does, never less than that.
 */
export class ImMediaCache {
  readonly #shelf: ResponseShelf
  readonly #store: KeyValueStore
  readonly #files: StoredRows<KeptFile>
  readonly #now: () => number
  readonly #listeners = new Set<(kind?: ImMediaKind) => unknown>()
  readonly #notedAt = new Map<string, number>()
  readonly #onTheWay = new Map<string, Promise<Blob | Response>>()
  #purges = 0

  constructor({ shelf, store = keyValue, now = Date.now }: Surroundings) {
    this.#shelf = shelf
    this.#store = store
    this.#files = new StoredRows(store, 'tovra.im.media.idx', readKeptFile)
    this.#now = now
  }

  /** The file, or the reply by which the relay refused it. */
  async fetch(fileId: string, kind: ImMediaKind, fetcher: () => Promise<Response>): Promise<Blob | Response> {
    const purges = this.#purges
    const kept = await (await this.#shelf.get(pathOf(fileId)))?.blob().catch(() => undefined)
    if (kept) {
      const isNoted = this.#now() - (this.#notedAt.get(fileId) ?? 0) < notedForMs
      if (!isNoted) this.#note({ id: fileId, kind, size: kept.size, at: this.#now() })
      return kept
    }
    const isWanted = () => purges === this.#purges
    const others = isWanted() ? this.#onTheWay.get(fileId) : undefined
    if (others) return others
    const file = this.#bring(fileId, kind, fetcher, isWanted)
    if (isWanted()) this.#onTheWay.set(fileId, file)
    return file.finally(() => isWanted() && this.#onTheWay.delete(fileId))
  }

  async #bring(fileId: string, kind: ImMediaKind, fetcher: () => Promise<Response>, isWanted: () => boolean) {
    const reply = await fetcher()
    if (!reply.ok) return reply
    const blob = await reply.blob()
    if (reply.status !== 206) void this.#keep(fileId, kind, blob, isWanted)
    return blob
  }

  async #keep(fileId: string, kind: ImMediaKind, blob: Blob, isWanted: () => boolean) {
    if (kind === 'image' && isImageComplete(new Uint8Array(await blob.arrayBuffer())) === false) return
    if (kind !== 'doc' && (await isForeignPageFile(blob))) return
    if (!isWanted()) return
    try {
      await this.#shelf.put(pathOf(fileId), blob, {})
    } catch {
      this.#store.set(fullKey, String(this.#now()))
      return
    }
    if (isWanted()) this.#note({ id: fileId, kind, size: blob.size, at: this.#now() })
    else await this.#shelf.remove([pathOf(fileId)])
  }

  #note(file: KeptFile) {
    this.#notedAt.set(file.id, file.at)
    this.#files.change((files) => [...files.filter(({ id }) => id !== file.id), file])
  }

  /** Clears one kind, or everything. */
  async purge(kind?: ImMediaKind) {
    this.#purges++
    this.#notedAt.clear()
    this.#onTheWay.clear()
    const told = [...this.#listeners].map((listener) => listener(kind))
    if (kind) {
      const gone = this.#files.list().filter((file) => file.kind === kind)
      this.#files.change((files) => files.filter((file) => file.kind !== kind))
      await this.#shelf.remove(gone.map(({ id }) => pathOf(id)))
    } else {
      this.#files.clear()
      await this.#shelf.clear()
    }
    this.#store.remove(fullKey)
    await Promise.allSettled(told)
  }

  /** Told the kind before anything is deleted, or nothing when all goes. */
  onPurge(listener: (kind?: ImMediaKind) => unknown) {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }

  stats(): ImMediaStats {
    const files = this.#files.list()
    const usageOf = (kept: readonly KeptFile[]) => ({
      count: kept.length,
      bytes: kept.reduce((sum, { size }) => sum + size, 0),
    })
    const byKind = Object.fromEntries(
      imMediaKinds.map((kind) => [kind, usageOf(files.filter((file) => file.kind === kind))]),
    ) as Record<ImMediaKind, Usage>
    const times = files.map(({ at }) => at).sort((a, b) => a - b)
    return { ...usageOf(files), byKind, oldestAt: times[0] ?? null, newestAt: times.at(-1) ?? null }
  }

  /** The `stats` once files that the browser has cleared away are struck off; nothing when it can't say. */
  async resync(): Promise<ImMediaStats | null> {
    const since = this.#now()
    const paths = await this.#shelf.paths()
    if (!paths) return null
    // What came while the browser was asked isn't in its answer yet.
    this.#files.change((files) => files.filter(({ id, at }) => at >= since || paths.has(pathOf(id))))
    return this.stats()
  }

  /** When the phone last had no room for a file; 0 when it always had. */
  fullAt = () => Number(this.#store.get(fullKey)) || 0
}
