import type { NotebookNote } from '../notes/note.ts'
import type { NotebookEdit } from './NotebookEdit.ts'
import type { NotebookTable, StoredNotebook } from './NotebookTable.ts'

/** A notebook in memory, as the database has it. A note stays the same object until something of it changes. */
export class NotebookCopy {
  notes: ReadonlyMap<string, NotebookNote> = new Map()
  folders: readonly string[] = []
  cursor = 0
  #changes: number | undefined

  constructor(
    private readonly table: NotebookTable,
    private readonly onChange: () => void,
  ) {}

  /** Takes over what another window of the app has changed. */
  refresh = async () => {
    const stored = await this.table.read(this.#changes)
    if (stored) this.#takeAll(stored)
  }

  async change<Result>(ids: readonly string[] | 'all', change: (notebook: NotebookEdit) => Result) {
    const { result, edit, before, after } = await this.table.change(ids, change)
    const notes = new Map(this.notes)
    for (const [id, note] of edit.written) {
      if (note) notes.set(id, unlessSame(this.notes.get(id), note))
      else notes.delete(id)
    }
    Object.assign(this, { notes, folders: edit.folders, cursor: edit.cursor })
    const isWhole = before === this.#changes
    if (isWhole) this.#changes = after
    this.onChange()
    if (!isWhole) await this.refresh()
    return result
  }

  #takeAll({ notes, folders, cursor, changes }: StoredNotebook) {
    this.notes = new Map(notes.map((note) => [note.id, unlessSame(this.notes.get(note.id), note)]))
    this.folders = folders
    this.cursor = cursor
    this.#changes = changes
    this.onChange()
  }
}

function unlessSame(known: NotebookNote | undefined, note: NotebookNote) {
  if (known?.updated !== note.updated) return note
  const isSame =
    known.version === note.version &&
    known.mutation === note.mutation &&
    known.sent === note.sent &&
    known.unanswered?.mutation === note.unanswered?.mutation
  return isSame ? known : { ...note, content: known.content }
}
