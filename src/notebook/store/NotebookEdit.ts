import type { NotebookNote } from '../notes/note.ts'
import { contentDigest, noteToServer } from '../notes/serverNote.ts'

/** A notebook as the phone's database has it. */
export interface StoredNotebook {
  notes: ReadonlyMap<string, NotebookNote>
  /** How far the relay's changes were read. */
  cursor: number
  folders: readonly string[]
  /** Counts the changes, so that a window of the app sees when another one made some. */
  changes: number
}

export interface Stamps {
  now(): number
  newId(): string
}

/** A notebook while it is changed. All of it is stored, or nothing; until then whoever reads the notebook sees none. */
export class NotebookEdit {
  readonly #notes: Map<string, NotebookNote>
  /** The ids of notes that were written or removed. */
  readonly touched = new Set<string>()
  cursor: number
  folders: readonly string[]

  constructor(
    notebook: StoredNotebook,
    private readonly stamps: Stamps,
  ) {
    this.#notes = new Map(notebook.notes)
    this.cursor = notebook.cursor
    this.folders = notebook.folders
  }

  newId = () => this.stamps.newId()

  note = (id: string) => this.#notes.get(id)

  notes = () => [...this.#notes.values()]

  /** What has become of the notebook. */
  done = (changes: number): StoredNotebook => ({
    notes: this.#notes,
    cursor: this.cursor,
    folders: this.folders,
    changes,
  })

  put(note: NotebookNote) {
    this.#notes.set(note.id, note)
    this.touched.add(note.id)
    return note
  }

  remove(id: string) {
    if (this.#notes.delete(id)) this.touched.add(id)
  }

  /** Puts what the user made of a note; the relay hears of it later. */
  putChanged({ sent, ...note }: Omit<NotebookNote, 'mutation' | 'updated'>) {
    const stored = this.note(note.id)
    const { unanswered = [] } = note
    return this.put({
      ...note,
      ...(sent && stored && { unanswered: [...unanswered, contentDigest(noteToServer(stored))] }),
      mutation: this.newId(),
      updated: Math.max(this.stamps.now(), (stored?.updated ?? 0) + 1),
    })
  }
}
