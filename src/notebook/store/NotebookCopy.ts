import { Listeners } from '#shared/Listeners.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { NotebookNote } from '../notes/note.ts'
import type { NotebookEdit, StoredNotebook } from './NotebookEdit.ts'
import type { NotebookTable } from './NotebookTable.ts'

/** A notebook in memory, as the database has it. A note stays the same object until something of it changes. */
export class NotebookCopy {
  #stored: StoredNotebook = { notes: new Map(), cursor: 0, folders: [], changes: -1 }
  #cards: readonly NotebookNote[] = []
  readonly #changes = new Listeners()

  constructor(
    private readonly table: NotebookTable,
    private readonly onCards: () => void,
  ) {}

  onChange = this.#changes.add

  get notes() {
    return this.#stored.notes
  }

  /** All notes; until they have been read, with no more of their texts than their cards show. */
  get cards() {
    return this.#stored.changes < 0 ? this.#cards : [...this.notes.values()]
  }

  get folders() {
    return this.#stored.folders
  }

  get cursor() {
    return this.#stored.cursor
  }

  /** Takes over what another window of the app has changed. */
  refresh = async () => {
    const stored = await this.table.read(this.#stored.changes, (cards) => {
      if (this.#stored.changes >= 0) return
      this.#cards = cards
      this.onCards()
    })
    if (stored) this.#take(stored)
  }

  /** What the account's notebooks of other regions have of some notes. */
  beside = (ids: readonly string[]) => this.table.beside(ids)

  async change<Result>(change: (notebook: NotebookEdit) => Result) {
    const { result, next } = await this.table.change(() => this.#stored, change)
    if (next !== this.#stored) this.#take(next)
    return result
  }

  #take(next: StoredNotebook) {
    const { notes } = this.#stored
    const rows = [...next.notes.values()].map((note) => unlessSame(notes.get(note.id), note))
    this.#cards = []
    this.#stored = { ...next, notes: new Map(rows.map((note) => [note.id, note])) }
    this.#changes.tell()
  }
}

function unlessSame(known: NotebookNote | undefined, note: NotebookNote) {
  if (known === note || known?.updated !== note.updated) return note
  const isSame =
    known.version === note.version &&
    known.mutation === note.mutation &&
    known.sent === note.sent &&
    sameJson(known.unanswered, note.unanswered)
  return isSame ? known : { ...note, content: known.content }
}
