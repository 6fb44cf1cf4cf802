import { Store } from '#shared/Store.ts'
import type { NotebookNote } from '../notes/note.ts'
import type { OpenNote } from './OpenNote.ts'

interface NoteArchiveView {
  /** Earlier versions at the relay that were asked for, newest first. */
  revisions: readonly NotebookNote[]
  /** Versions below this one weren't asked for yet; nothing before any were. */
  before: number | undefined
}

const archives = new WeakMap<OpenNote, NoteArchive>()

/** What was read of a note's versions stays as long as the note is open. */
export function archiveOf(note: OpenNote) {
  const archive = archives.get(note) ?? new NoteArchive(note)
  archives.set(note, archive)
  return archive
}

/** What the relay still has of an open note's earlier versions, read page by page. */
export class NoteArchive extends Store<NoteArchiveView> {
  /** Whose versions these are: what is open may have become a note of its own since. */
  #source: NotebookNote | undefined

  constructor(private readonly note: OpenNote) {
    super({ revisions: [], before: undefined })
  }

  load = () =>
    this.note.work(async () => {
      const source = this.#source ?? this.note.snapshot().stored
      if (!source) return
      const { revisions, before = source.version } = this.snapshot()
      const { rows, next } = await this.note.notebook.revisions(source, before)
      this.#source = source
      this.change({ revisions: [...revisions, ...rows], before: next })
    })
}
