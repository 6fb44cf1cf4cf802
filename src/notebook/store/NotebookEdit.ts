import type { NotebookNote } from '../notes/note.ts'
import { noteToServer } from '../notes/serverNote.ts'

export interface Stamps {
  now(): number
  newId(): string
}

/** The notes that a change is about, while it is made; all of it is stored, or nothing. */
export class NotebookEdit {
  readonly #notes: Map<string, NotebookNote>
  readonly written = new Map<string, NotebookNote | undefined>()

  constructor(
    notes: readonly NotebookNote[],
    public cursor: number,
    public folders: readonly string[],
    private readonly stamps: Stamps,
  ) {
    this.#notes = new Map(notes.map((note) => [note.id, note]))
  }

  newId = () => this.stamps.newId()

  note = (id: string) => this.#notes.get(id)

  notes = () => [...this.#notes.values()]

  put(note: NotebookNote) {
    this.#notes.set(note.id, note)
    this.written.set(note.id, note)
    return note
  }

  remove(id: string) {
    if (this.#notes.delete(id)) this.written.set(id, undefined)
  }

  /** Puts what the user made of a note; the relay hears of it later. */
  putChanged({ sent, ...note }: Omit<NotebookNote, 'mutation' | 'updated'>) {
    const stored = this.note(note.id)
    const { updated = 0, mutation } = stored ?? {}
    const unanswered =
      note.unanswered ??
      (sent && stored && mutation
        ? { mutation, content: stored.deleted ? null : noteToServer(stored) }
        : undefined)
    return this.put({
      ...note,
      ...(unanswered && { unanswered }),
      mutation: this.newId(),
      updated: Math.max(this.stamps.now(), updated + 1),
    })
  }
}
