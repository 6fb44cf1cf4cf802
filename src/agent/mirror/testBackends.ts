/*
 * Provides makers for both kinds of mirror backend, so that the same tests can run over each. The
 * web one works on a fake IndexedDB, which the first import installs globally. The SQLite one goes
 * through openSqlite and the usual preparation, with sql.js behind the plug-in's interface.
 */
import 'fake-indexeddb/auto'
import initSqlJs from 'sql.js'
import { openSqlite, type SqlitePlugin } from '#platform/plugins/sqlite.ts'
import type { MirrorBackend } from './MirrorBackend.ts'
import { prepareMirrorDatabase, SqliteMirrorBackend } from './SqliteMirrorBackend.ts'
import { WebMirrorBackend } from './WebMirrorBackend.ts'

/** The shell's plug-in as iOS answers it, over a database in memory. */
async function memorySqlite(): Promise<SqlitePlugin> {
  const { Database } = await initSqlJs()
  const database = new Database()
  const run = async (statement: string) => void database.run(statement)
  return {
    checkConnectionsConsistency: async () => ({ result: false }),
    createConnection: async () => {},
    open: async () => {},
    execute: ({ statements }) => run(statements),
    run: async ({ statement, values }) => void database.run(statement, [...values]),
    async query({ statement, values }) {
      const [result] = database.exec(statement, [...values])
      // For a query without rows sql.js gives an empty list, so there are no column names to pass
      // on.
      if (!result) return { values: [] }
      const rows = result.values.map((row) =>
        Object.fromEntries(result.columns.map((column, i) => [column, row[i]])),
      )
      // The column names come first as a row of their own, and the data starts after it.
      return { values: [{ ios_columns: result.columns }, ...rows] }
    },
    beginTransaction: () => run('BEGIN'),
    commitTransaction: () => run('COMMIT'),
    rollbackTransaction: () => run('ROLLBACK'),
  }
}

type BackendMaker = (scope: string) => MirrorBackend

export const backendMakers: Record<string, () => Promise<BackendMaker>> = {
  'the indexed database': async () => (scope) => new WebMirrorBackend(scope, Date.now),
  async SQLite() {
    // The database is prepared once for each call of this function, and the backends then made
    // share it, whatever their scope.
    const database = await prepareMirrorDatabase(await openSqlite('mirror', await memorySqlite()))
    return (scope) => new SqliteMirrorBackend(scope, Date.now, async () => database)
  },
}
