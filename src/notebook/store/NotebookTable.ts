import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import type { NotebookAccountState, NotebookNote } from '../notes/note.ts'
import { NotebookEdit, type Stamps } from './NotebookEdit.ts'

/** Stands under the notebook's scope. Its notes have rows of their own, so that a change writes no others. */
interface Head extends NotebookAccountState {
  /** Counts the changes, so that a window of the app sees when another one made some. */
  changes?: number
}

interface Tables extends DBSchema {
  accounts: { key: string | [scope: string, id: string]; value: Head | NotebookNote }
}

const database = lazyDatabase<Tables>('tovra-personal-notebook', 1, (database) => {
  database.createObjectStore('accounts')
})

const notesOf = (scope: string) => IDBKeyRange.bound([scope], [scope, []])

export interface StoredNotebook extends NotebookAccountState {
  changes: number
}

/** One notebook in the phone's database. */
export class NotebookTable {
  constructor(
    readonly scope: string,
    private readonly stamps: Stamps,
  ) {}

  /** The whole notebook, unless nothing has changed since a count of changes. */
  async read(known?: number): Promise<StoredNotebook | undefined> {
    const { store } = (await database()).transaction('accounts')
    const head = (await store.get(this.scope)) as Head | undefined
    const { cursor = 0, folders = [], notes = [], changes = 0 } = head ?? {}
    if (changes === known) return undefined
    const rows = (await store.getAll(notesOf(this.scope))) as NotebookNote[]
    return { cursor, folders, changes, notes: [...notes, ...rows] }
  }

  /**
   * Lets some of the notes be changed, or all of them, in one transaction. The change itself must not wait; when it fails,
   * nothing is stored.
   */
  async change<Result>(ids: readonly string[] | 'all', change: (notebook: NotebookEdit) => Result) {
    const transaction = (await database()).transaction('accounts', 'readwrite')
    const { store, done } = transaction
    done.catch(() => {})
    try {
      const head = (await store.get(this.scope)) as Head | undefined
      const { cursor = 0, folders = [], notes: former = [], changes = 0 } = head ?? {}
      const writes: Promise<unknown>[] = former.map((note) => store.put(note, [this.scope, note.id]))
      const found =
        ids === 'all'
          ? await store.getAll(notesOf(this.scope))
          : await Promise.all(ids.map((id) => store.get([this.scope, id])))
      const notes = found.filter((note) => note !== undefined) as NotebookNote[]
      const edit = new NotebookEdit(notes, cursor, folders, this.stamps)
      const result = change(edit)
      const isChanged = edit.written.size > 0 || edit.cursor !== cursor || edit.folders !== folders
      const after = isChanged ? changes + 1 : changes
      for (const [id, note] of edit.written)
        writes.push(note ? store.put(note, [this.scope, id]) : store.delete([this.scope, id]))
      if (isChanged || former.length > 0) {
        const next = { notes: [], cursor: edit.cursor, folders: edit.folders, changes: after }
        writes.push(store.put(next, this.scope))
      }
      await Promise.all([...writes, done])
      return { result, edit, before: changes, after }
    } catch (error) {
      abort(transaction)
      throw causeOf(error)
    }
  }
}

/** One that has failed by itself is over already. */
function abort(transaction: { abort(): void }) {
  try {
    transaction.abort()
  } catch {}
}

const causeOf = (error: unknown) =>
  error instanceof DOMException && (error.name === 'AbortError' || !error.message)
    ? new Error('笔记保存失败')
    : error

/** Drops the notebooks of an account, and tells which they were. */
export async function deleteNotebooks(isOwn: (scope: string) => boolean) {
  const transaction = (await database()).transaction('accounts', 'readwrite')
  const keys = await transaction.store.getAllKeys()
  const scopes = keys.filter((key): key is string => typeof key === 'string' && isOwn(key))
  for (const scope of scopes) {
    void transaction.store.delete(scope)
    void transaction.store.delete(notesOf(scope))
  }
  await transaction.done
  return scopes
}
