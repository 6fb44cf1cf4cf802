/*
 * Keeps mirror records in one SQLite table, where scope, kind and id together name a row. Backends
 * of different scopes share a connection that is opened at the first use. Reads go straight to it,
 * while writes wait in one queue, so that no single write lands inside the transaction of
 * `clearLive`. Which revision wins is decided within the SQL of `put`, not by a read before it.
 */
import { isIos } from '#platform/native.ts'
import { openSqlite, type SqliteDatabase, type SqlValue } from '#platform/plugins/sqlite.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { cleanLegacyMirrorOnce } from './legacyMirror.ts'
import {
  liveRunIdOf,
  type MirrorBackend,
  type MirrorEntry,
  type MirrorKind,
  mirrorDatabaseName,
  mirrorRecordCap,
} from './MirrorBackend.ts'

const createTable = `CREATE TABLE IF NOT EXISTS mirror_records (
  scope_key TEXT NOT NULL,
  kind TEXT NOT NULL,
  record_id TEXT NOT NULL,
  revision INTEGER NOT NULL DEFAULT 0,
  payload TEXT NOT NULL,
  updated_at INTEGER NOT NULL,
  PRIMARY KEY (scope_key, kind, record_id)
)`
const createIndex = 'CREATE INDEX IF NOT EXISTS idx_mirror_scope_kind ON mirror_records (scope_key, kind)'

const ofRecord = 'WHERE scope_key = ? AND kind = ? AND record_id = ?'
/**
 * The conflict target must name the same columns as the primary key. The text ends with the SET
 * list so that `put` can append a WHERE, which then restricts the update alone: a record that
 * isn't there yet is inserted whatever its revision.
 */
const insert = `INSERT INTO mirror_records (scope_key, kind, record_id, revision, payload, updated_at)
  VALUES (?, ?, ?, ?, ?, ?)
  ON CONFLICT (scope_key, kind, record_id) DO UPDATE
  SET revision = excluded.revision, payload = excluded.payload, updated_at = excluded.updated_at`

export async function prepareMirrorDatabase(database: SqliteDatabase) {
  await database.execute(createTable)
  await database.execute(createIndex)
  return database
}

async function openMirrorDatabase() {
  const database = await prepareMirrorDatabase(await openSqlite(mirrorDatabaseName))
  // Not awaited, so the database is handed out while the cleaning may still be going on.
  if (isIos) void cleanLegacyMirrorOnce(database)
  return database
}

let sqliteMirrorDbOpening: Promise<SqliteDatabase> | undefined

/** All scopes share one database; a failed opening is tried again. */
function sharedDatabase() {
  // The promise is kept rather than the database, so callers that arrive during the opening share
  // it instead of opening a second one. After a failure all who waited get the error, and the next
  // call starts anew.
  sqliteMirrorDbOpening ??= openMirrorDatabase().catch((error: unknown) => {
    sqliteMirrorDbOpening = undefined
    throw error
  })
  return sqliteMirrorDbOpening
}

// The connection has one transaction at a time, so all scopes write in turn.
const runMirrorExclusive = oneAfterAnother()

/** The database of the native shell. */
export class SqliteMirrorBackend implements MirrorBackend {
  constructor(
    private readonly scope: string,
    private readonly now: () => number,
    private readonly open = sharedDatabase,
  ) {}

  async head(kind: MirrorKind, id: string) {
    const [row] = await this.#query(`SELECT revision FROM mirror_records ${ofRecord}`, [this.scope, kind, id])
    return row && { revision: Number(row.revision) }
  }

  async getGuarded(kind: MirrorKind, id: string, max: number): Promise<MirrorEntry | undefined> {
    // For a text longer than `max` the CASE gives NULL, so the text itself isn't handed over, yet
    // its revision is. With a `max` of 4, '12345' at revision 7 comes back as `{ revision: 7 }`,
    // which differs from undefined for no record.
    const [row] = await this.#query(
      `SELECT revision, CASE WHEN length(payload) <= ? THEN payload END AS payload FROM mirror_records ${ofRecord}`,
      [max, this.scope, kind, id],
    )
    if (!row) return undefined
    const revision = Number(row.revision)
    return typeof row.payload === 'string' ? { revision, payload: row.payload } : { revision }
  }

  put(kind: MirrorKind, id: string, revision: number, payload: string) {
    // An equal revision still overwrites; an older one leaves the row as it is, without an error.
    // Chunks are replaced whatever their revision.
    const ifNewer = kind === 'session_chunk' ? '' : ' WHERE mirror_records.revision <= excluded.revision'
    return this.#run(insert + ifNewer, [this.scope, kind, id, revision, payload, this.now()])
  }

  remove(kind: MirrorKind, id: string) {
    return this.#run(`DELETE FROM mirror_records ${ofRecord}`, [this.scope, kind, id])
  }

  removeByPrefix(kind: MirrorKind, prefix: string) {
    // LIKE would take ids that differ in letter case for the same.
    return this.#run(
      'DELETE FROM mirror_records WHERE scope_key = ? AND kind = ? AND substr(record_id, 1, length(?)) = ?',
      [this.scope, kind, prefix, prefix],
    )
  }

  /**
   * Reaches beyond this backend's own scope: the rows of every scope that begins with the prefix
   * go.
   */
  removeScopes(prefix: string) {
    return this.#run('DELETE FROM mirror_records WHERE substr(scope_key, 1, length(?)) = ?', [prefix, prefix])
  }

  async clearLive(sessionId: string, runId?: string) {
    // The check and the deletion share one turn and one transaction, so no `put` can slip a newer
    // run in between. Inside, the statement goes to `database.run` directly: `#run` would queue
    // behind this very turn, which would be waiting for it.
    await runMirrorExclusive(async () => {
      const database = await this.open()
      await database.transaction(async () => {
        const stored = runId && (await this.getGuarded('live', sessionId, mirrorRecordCap))
        // Only a record whose text was read and names another run stays. Without a `runId`, or
        // when the text exceeds the cap and its run can't be told, the record is deleted.
        if (stored && stored.payload !== undefined && liveRunIdOf(stored.payload) !== runId) return
        await database.run(`DELETE FROM mirror_records ${ofRecord}`, [this.scope, 'live', sessionId])
      })
    })
  }

  async #query(statement: string, values: readonly SqlValue[]) {
    return (await this.open()).query(statement, values)
  }

  #run(statement: string, values: readonly SqlValue[]) {
    return runMirrorExclusive(async () => (await this.open()).run(statement, values))
  }
}
