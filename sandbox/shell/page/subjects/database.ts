/*
 * Answers the calls of the CapacitorSQLite plug-in with in-memory sql.js databases, each read from
 * a file on the phone's disk and written back shortly after changes. `createConnection` puts the
 * promise of a database into a map; the later calls look it up there by name, so they are refused
 * until that has happened. Statements that change something go through `change`, which also
 * schedules the write, while `query` reads the database directly.
 */
import type { Database, SqlValue } from 'sql.js'
import {
  anyText,
  count,
  flag,
  listOf,
  object,
  oneOf,
  type Reader,
  ShapeError,
  text,
} from '../../../core/shape.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const settleMs = 100

/**
 * Narrower than SqlValue: null and bytes are refused.
 */
const value: Reader<SqlValue> = (given, name) => {
  if (typeof given === 'string' || typeof given === 'number') return given
  throw new ShapeError(`${name} must be a text or a number`)
}
const connection = { database: text, readonly: flag }
const statement = { ...connection, statement: text, values: listOf(value) }

/** A database that outlives the page as a file of the phone. */
class KeptDatabase {
  /**
   * The write still to come. Each change replaces it, so a burst ends in one write 100 ms after
   * the last.
   */
  #saving: ReturnType<typeof setTimeout> | undefined
  #inTransaction = false

  private constructor(
    readonly sql: Database,
    private readonly phone: Phone,
    private readonly path: string,
  ) {}

  static async open(phone: Phone, name: string) {
    const { default: initSqlJs } = await import('sql.js')
    const { Database } = await initSqlJs({ locateFile: () => '/sandbox/shell/sql.wasm' })
    const path = `/databases/${name}SQLite.db`
    // Undefined when there is no file yet; the database then starts empty.
    const kept = await phone.disk.file(path)?.arrayBuffer()
    return new KeptDatabase(new Database(kept && new Uint8Array(kept)), phone, path)
  }

  change(statement: string, values: SqlValue[] = []) {
    // Runs first, so a statement that throws leaves the flag and the timer as they were.
    this.sql.run(statement, values)
    if (/^(begin|commit|rollback)$/i.test(statement)) this.#inTransaction = /^begin$/i.test(statement)
    // Dropping the waiting write loses nothing: the next one exports the whole database, earlier
    // changes included.
    clearTimeout(this.#saving)
    // Writing the file out would end a transaction.
    if (!this.#inTransaction) this.#saving = setTimeout(() => void this.#save(), settleMs)
  }

  #save = () => this.phone.disk.write(this.path, new Blob([this.sql.export() as Uint8Array<ArrayBuffer>]))
}

/** The phone's databases. */
export const database: Subject = (phone) => {
  // Holds promises, so calls that arrive while the file is still being read wait for the same
  // database.
  const open = new Map<string, Promise<KeptDatabase>>()
  const opened = (name: string) => {
    const found = open.get(name)
    if (!found) throw new Refusal(`No available connection for database ${name}`)
    return found
  }
  // Passing the bare word through `change` is what flips its transaction flag.
  const changes = (sql: string) =>
    method(object({ database: text }), async (request) => (await opened(request.database)).change(sql))

  return {
    CapacitorSQLite: {
      checkConnectionsConsistency: method(
        object({ dbNames: listOf(text), openModes: listOf(oneOf('RW', 'RO')) }),
        ({ dbNames }) => ({
          result: dbNames.length === open.size && dbNames.every((name) => open.has(name)),
        }),
      ),
      createConnection: method(
        object({ ...connection, encrypted: flag, mode: text, version: count }),
        ({ database: name }) => void open.set(name, KeptDatabase.open(phone, name)),
      ),
      open: method(object(connection), async (request) => void (await opened(request.database))),
      execute: method(
        object({ ...connection, statements: anyText, transaction: flag }),
        async ({ database: name, statements }) => (await opened(name)).change(statements),
      ),
      run: method(object({ ...statement, transaction: flag }), async (request) =>
        (await opened(request.database)).change(request.statement, request.values),
      ),
      query: method(object(statement), async (request) => {
        // Only the first result is used; sql.js gives none when no row comes back.
        const [found] = (await opened(request.database)).sql.exec(request.statement, request.values)
        // Columns id and n with the row [1, 'a'] become { id: 1, n: 'a' }.
        const rows = (found?.values ?? []).map((row) =>
          Object.fromEntries(row.map((field, at) => [found!.columns[at], field])),
        )
        return {
          values: phone.platform === 'ios' && found ? [{ ios_columns: found.columns }, ...rows] : rows,
        }
      }),
      beginTransaction: changes('BEGIN'),
      commitTransaction: changes('COMMIT'),
      rollbackTransaction: changes('ROLLBACK'),
    },
  }
}
