/*
 * Keeps mirror records in one IndexedDB object store, under keys made of scope, kind and id. Where
 * a write depends on what is stored, reading and writing share one transaction, and removal by
 * prefix is a range over the sorted keys.
 */
import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { liveRunIdOf, type MirrorBackend, type MirrorKind, mirrorDatabaseName } from './MirrorBackend.ts'

interface MirrorRecord {
  scope: string
  kind: MirrorKind
  id: string
  revision: number
  payload: string
  updatedAt: number
}

interface MirrorSchema extends DBSchema {
  records: {
    key: [scope: string, kind: MirrorKind, id: string]
    value: MirrorRecord
    indexes: { 'scope-kind': [scope: string, kind: MirrorKind] }
  }
}

const open = lazyDatabase<MirrorSchema>(mirrorDatabaseName, 1, (database) => {
  if (database.objectStoreNames.contains('records')) return
  // The key is taken from the record's own fields, so `put` passes none. Their order matters: the
  // prefix ranges below work only with scope first and id last.
  const records = database.createObjectStore('records', { keyPath: ['scope', 'kind', 'id'] })
  records.createIndex('scope-kind', ['scope', 'kind'])
})

/** The browser's indexed database. */
export class WebMirrorBackend implements MirrorBackend {
  constructor(
    private readonly scope: string,
    private readonly now: () => number,
  ) {}

  /**
   * Gives the whole record, not just its revision; `getGuarded` takes the payload from it.
   */
  async head(kind: MirrorKind, id: string) {
    return (await open()).get('records', [this.scope, kind, id])
  }

  async getGuarded(kind: MirrorKind, id: string, max: number) {
    const record = await this.head(kind, id)
    if (!record) return undefined
    const { revision, payload } = record
    return payload.length > max ? { revision } : { revision, payload }
  }

  async put(kind: MirrorKind, id: string, revision: number, payload: string) {
    const { scope } = this
    // The transaction commits by itself once no request is pending, so nothing but its own
    // requests may be awaited before the `put`.
    const { store, done } = (await open()).transaction('records', 'readwrite')
    const existing = kind === 'session_chunk' ? undefined : await store.get([scope, kind, id])
    const isNewer = !existing || existing.revision <= revision
    const record = { scope, kind, id, revision, payload, updatedAt: this.now() }
    // Waiting for `done` as well means that this resolves only when the write is committed.
    await Promise.all([isNewer && store.put(record), done])
  }

  async remove(kind: MirrorKind, id: string) {
    await (await open()).delete('records', [this.scope, kind, id])
  }

  async removeByPrefix(kind: MirrorKind, prefix: string) {
    const { scope } = this
    const range = IDBKeyRange.bound([scope, kind, prefix], [scope, kind, `${prefix}\uffff`])
    await (await open()).delete('records', range)
  }

  async removeScopes(prefix: string) {
    // A shorter array sorts before a longer one with the same beginning, so `[prefix]` lies below
    // all keys of the scope that equals the prefix.
    await (await open()).delete('records', IDBKeyRange.bound([prefix], [`${prefix}\uffff`]))
  }

  async clearLive(sessionId: string, runId?: string) {
    const key = [this.scope, 'live', sessionId] satisfies MirrorSchema['records']['key']
    const { store, done } = (await open()).transaction('records', 'readwrite')
    const record = runId ? await store.get(key) : undefined
    const isOther = record && liveRunIdOf(record.payload) !== runId
    await Promise.all([!isOther && store.delete(key), done])
  }
}
