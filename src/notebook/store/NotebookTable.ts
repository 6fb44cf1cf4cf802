import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { isRecord } from '#shared/records.ts'
import { inOrder } from '../notes/folders.ts'
import type { NotebookAccountState, NotebookNote, ServerContent } from '../notes/note.ts'
import { contentDigest } from '../notes/serverNote.ts'
import { NotebookEdit, type Stamps, type StoredNotebook } from './NotebookEdit.ts'
import { accountOfScope } from './notebookScope.ts'
import { cardLists, changedLists, listsWith, notesIn, otherLists, type StoredList } from './storedLists.ts'

/** Stands under the notebook's scope; an earlier app kept the notes in it too. */
interface Head extends NotebookAccountState {
  changes?: number
}

/** Stands under the account alone: its folders are the same, whichever region keeps its notes. */
interface Folders {
  folders: readonly string[]
  /** So often were they changed. */
  changes: number
}

interface Tables extends DBSchema {
  accounts: { key: string | [scope: string, list: number]; value: Folders | Head | StoredList }
}

const database = lazyDatabase<Tables>('tovra-personal-notebook', 1, (database) => {
  database.createObjectStore('accounts')
})

const opened = () =>
  database().catch(() => {
    throw new Error('浏览器不让这里保存数据，笔记打不开。无痕浏览时请换普通窗口。')
  })

const listsOf = (scope: string) => IDBKeyRange.bound([scope], [scope, []])

type OnCards = (notes: readonly NotebookNote[]) => void

type Key = Tables['accounts']['key']

interface Readable {
  get(key: Key): Promise<Tables['accounts']['value'] | undefined>
  getAll(range: IDBKeyRange): Promise<Tables['accounts']['value'][]>
  getAllKeys(range: IDBKeyRange): Promise<Key[]>
}

const foldersKey = (account: string | undefined) => JSON.stringify([account])

/** The account's notebooks on this phone, one for each region that was ever in use. */
async function scopesOf(store: Readable, account: string | undefined) {
  const texts = (await store.getAllKeys(IDBKeyRange.bound('', [], false, true))) as string[]
  return texts.filter((key) => key !== foldersKey(account) && accountOfScope(key) === account)
}

/** One notebook in the phone's database. */
export class NotebookTable {
  readonly #account: string | undefined

  constructor(
    readonly scope: string,
    private readonly stamps: Stamps,
  ) {
    this.#account = accountOfScope(scope)
  }

  /**
   * The whole notebook, unless nothing has changed since a count of changes. `onCards` gets the notes sooner, with no
   * more of their texts than their cards show.
   */
  async read(known: number, onCards: OnCards): Promise<StoredNotebook | undefined> {
    const { store } = (await opened()).transaction('accounts')
    const head = await this.#head(store)
    return head.changes === known ? undefined : this.#whole(store, head, onCards)
  }

  /** What the phone has of some notes from other regions, the newest of each. */
  async beside(ids: readonly string[]): Promise<ReadonlyMap<string, NotebookNote>> {
    const { store } = (await opened()).transaction('accounts')
    const newest = new Map<string, NotebookNote>()
    for (const scope of await scopesOf(store, this.#account)) {
      if (scope === this.scope) continue
      const { notes = [] } = (await store.get(scope)) as Partial<Head>
      const lists = await Promise.all(listsWith(ids).map((list) => store.get([scope, list])))
      const known = lists.filter((list) => list !== undefined) as StoredList[]
      for (const note of [...notes, ...notesIn(known)]) {
        const other = newest.get(note.id)
        if (ids.includes(note.id) && (!other || other.updated < note.updated)) newest.set(note.id, note)
      }
    }
    return newest
  }

  /**
   * Changes the notebook in one transaction. The change itself must not wait; when it fails, nothing is stored. What is
   * known of the notebook is asked for once nobody else can write in it.
   */
  async change<Result>(known: () => StoredNotebook, change: (notebook: NotebookEdit) => Result) {
    const transaction = (await opened()).transaction('accounts', 'readwrite')
    const { store, done } = transaction
    done.catch(() => {})
    try {
      const head = await this.#head(store)
      const stored = head.changes === known().changes ? known() : await this.#whole(store, head)
      const edit = new NotebookEdit(stored, this.stamps)
      const result = change(edit)
      const isSame =
        edit.touched.size === 0 && edit.cursor === stored.cursor && edit.folders === stored.folders
      const next = isSame ? stored : edit.done(stored.changes + 1)
      const hasOtherFolders = next.folders !== stored.folders
      const common = head.commonChanges + (hasOtherFolders ? 1 : 0)
      if (hasOtherFolders || !head.hasCommon) {
        const folders = { folders: next.folders, changes: common }
        void store.put(folders, foldersKey(this.#account)).catch(() => {})
      }
      if (!isSame) {
        const isInOnePiece = head.notes.length > 0
        const lists = isInOnePiece
          ? changedLists(new Map(), next.notes, next.notes.keys())
          : changedLists(stored.notes, next.notes, edit.touched)
        void store.put({ ...next, notes: [], changes: next.changes - common }, this.scope).catch(() => {})
        for (const [list, rows] of lists) void store.put(rows, [this.scope, list]).catch(() => {})
      }
      await done
      return { result, next }
    } catch (error) {
      abort(transaction)
      throw causeOf(error)
    }
  }

  async #head(store: Readable) {
    const { notes = [], cursor = 0, changes = 0 } = ((await store.get(this.scope)) ?? {}) as Partial<Head>
    const common = (await store.get(foldersKey(this.#account))) as Folders | undefined
    const folders = common?.folders ?? (await this.#foldersOfRegions(store))
    const { changes: commonChanges = 0 } = common ?? {}
    const hasCommon = common !== undefined
    return { notes, cursor, folders, changes: changes + commonChanges, commonChanges, hasCommon }
  }

  /** An earlier app kept them with the notes of each region. */
  async #foldersOfRegions(store: Readable) {
    const scopes = await scopesOf(store, this.#account)
    const heads = (await Promise.all(scopes.map((scope) => store.get(scope)))) as Partial<Head>[]
    return inOrder(heads.flatMap(({ folders = [] }) => folders))
  }

  async #whole(
    store: Readable,
    { notes, cursor, folders, changes }: Required<Head>,
    onCards?: OnCards,
  ): Promise<StoredNotebook> {
    const read = ([first, last]: readonly [number, number]) =>
      store.getAll(IDBKeyRange.bound([this.scope, first], [this.scope, last])) as Promise<StoredList[]>
    const lists = await read(cardLists)
    onCards?.([...notes, ...notesIn(lists)])
    for (const some of otherLists) lists.push(...(await read(some)))
    const all = [...notes.map(maybeSent), ...notesIn(lists)].map(withoutSentText)
    return { cursor, folders, changes, notes: new Map(all.map((note) => [note.id, note])) }
  }
}

/** The first app didn't note what it had sent. */
const maybeSent = (note: NotebookNote): NotebookNote => (note.mutation ? { ...note, sent: true } : note)

/** An earlier app kept the whole text of what had got no answer, also once the note was locked. */
function withoutSentText(note: NotebookNote): NotebookNote {
  const sent: unknown = note.unanswered
  return isRecord(sent)
    ? { ...note, unanswered: [contentDigest(sent.content as ServerContent | null)] }
    : note
}

/** One that has failed by itself is over already. */
function abort(transaction: { abort(): void }) {
  try {
    transaction.abort()
  } catch {}
}

function causeOf(error: unknown) {
  if (!(error instanceof DOMException)) return error
  if (error.name === 'QuotaExceededError') return new Error('手机存储空间不足,清理后再试')
  return error.name === 'AbortError' || !error.message ? new Error('笔记保存失败') : error
}

/** Drops the notebooks of an account, and tells which they were. */
export async function deleteNotebooks(isOwn: (scope: string) => boolean) {
  const transaction = (await database()).transaction('accounts', 'readwrite')
  const keys = await transaction.store.getAllKeys()
  const scopes = keys.filter((key): key is string => typeof key === 'string' && isOwn(key))
  for (const scope of scopes) {
    void transaction.store.delete(scope)
    void transaction.store.delete(listsOf(scope))
  }
  await transaction.done
  return scopes
}
