import { boundId, type NotebookNote, pageOf } from '../notes/note.ts'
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

  /** Puts a note that comes from elsewhere, with a time that none of those has from which it was split off. */
  putApart(note: NotebookNote) {
    const known = new Set(this.#related(note).map(({ updated }) => updated))
    let { updated } = note
    while (known.has(updated)) updated++
    this.put({ ...note, updated })
  }

  /** Puts what the user made of a note; the relay hears of it later. */
  putChanged({ sent, moved: wasMoved, ...note }: Omit<NotebookNote, 'mutation' | 'updated'>) {
    const stored = this.note(note.id)
    const { unanswered = [] } = note
    const moved = stored && hasSameText(stored, note) && (wasMoved ?? (!stored.mutation && placeOf(stored)))
    return this.put({
      ...note,
      ...(sent && stored && { unanswered: [...unanswered, contentDigest(noteToServer(stored))] }),
      ...(moved && { moved }),
      mutation: this.newId(),
      updated: Math.max(this.stamps.now(), ...this.#related(note).map(({ updated }) => updated + 1)),
    })
  }

  /** A note and those that were split off from it: their texts are told apart by their times. */
  #related = (note: Pick<NotebookNote, 'id' | 'sourceId'>) =>
    this.notes().filter((other) => other.id === note.id || boundId(other) === boundId(note))
}

function placeOf(note: NotebookNote) {
  const { folder, pinned, tags } = pageOf(note)!
  return { folder, pinned, tags }
}

function hasSameText(one: Pick<NotebookNote, 'content'>, other: Pick<NotebookNote, 'content'>) {
  const [page, next] = [pageOf(one), pageOf(other)]
  return page !== undefined && page.title === next?.title && page.markdown === next.markdown
}
