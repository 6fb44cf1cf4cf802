import { nativePlugin } from '../native.ts'

export type SqlValue = string | number
type SqlRow = Record<string, unknown>

interface DatabaseRequest {
  database: string
  readonly: boolean
}

/** The shell's databases, each reached by its name. */
export interface SqlitePlugin {
  /** Whether exactly these connections are open; if not, the shell closes all it has. */
  checkConnectionsConsistency(expected: {
    dbNames: string[]
    openModes: ('RW' | 'RO')[]
  }): Promise<{ result?: boolean }>
  createConnection(
    connection: DatabaseRequest & { encrypted: boolean; mode: string; version: number },
  ): Promise<unknown>
  open(request: DatabaseRequest): Promise<unknown>
  execute(request: DatabaseRequest & { statements: string; transaction: boolean }): Promise<unknown>
  run(
    request: DatabaseRequest & { statement: string; values: readonly SqlValue[]; transaction: boolean },
  ): Promise<unknown>
  query(
    request: DatabaseRequest & { statement: string; values: readonly SqlValue[] },
  ): Promise<{ values?: SqlRow[] }>
  beginTransaction(request: { database: string }): Promise<unknown>
  commitTransaction(request: { database: string }): Promise<unknown>
  rollbackTransaction(request: { database: string }): Promise<unknown>
}

export interface SqliteDatabase {
  /** For statements that make tables. */
  execute(statement: string): Promise<void>
  run(statement: string, values: readonly SqlValue[]): Promise<void>
  query(statement: string, values?: readonly SqlValue[]): Promise<SqlRow[]>
  /** All of the work happens or none; it must not overlap with other writes. */
  transaction(work: () => Promise<void>): Promise<void>
}

/** Where the shell keeps its databases on iOS, below the app's own folder. */
export const iosDatabaseFolder = 'Library/CapacitorDatabase'

export async function openSqlite(
  name: string,
  plugin = nativePlugin<SqlitePlugin>('CapacitorSQLite'),
): Promise<SqliteDatabase> {
  if (!plugin) throw new Error('SQLite unavailable')
  const request = { database: name, readonly: false }
  // The shell keeps the connection when the page is loaded again.
  const { result: isConnected } = await plugin.checkConnectionsConsistency({
    dbNames: [name],
    openModes: ['RW'],
  })
  if (!isConnected) {
    await plugin.createConnection({ ...request, encrypted: false, mode: 'no-encryption', version: 1 })
  }
  await plugin.open(request)
  return {
    async execute(statement) {
      await plugin.execute({ ...request, statements: statement, transaction: false })
    },
    async run(statement, values) {
      await plugin.run({ ...request, statement, values, transaction: false })
    },
    async query(statement, values = []) {
      const { values: rows = [] } = await plugin.query({ ...request, statement, values })
      // iOS tells the names of the columns in a row of their own.
      return rows.filter((row) => !('ios_columns' in row))
    },
    async transaction(work) {
      await plugin.beginTransaction({ database: name })
      try {
        await work()
        await plugin.commitTransaction({ database: name })
      } catch (error) {
        await plugin.rollbackTransaction({ database: name }).catch(() => {})
        throw error
      }
    },
  }
}
