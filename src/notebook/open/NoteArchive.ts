import { Store } from '#shared/Store.ts'
import type { NotebookNote } from '../notes/note.ts'
import type { OpenNote } from './OpenNote.ts'

interface NoteArchiveView {
  /** Earlier versions at the relay that were asked for, newest first. */
  revisions: readonly NotebookNote[]
  /** There may be earlier ones. */
  hasMore: boolean
}

/** What the relay still has of an open note's earlier versions, read page by page. */
export class NoteArchive extends Store<NoteArchiveView> {
  /** Versions below this one weren't asked for yet. */
  #before: number

  constructor(private readonly note: OpenNote) {
    const before = note.snapshot().stored?.version ?? 0
    super({ revisions: [], hasMore: before > 1 })
    this.#before = before
  }

  load = () =>
    this.note.work(async () => {
      const { stored } = this.note.snapshot()
      if (!stored || this.#before <= 1) return
      const { rows, next } = await this.note.notebook.revisions(stored, this.#before)
      this.#before = next
      this.change({ revisions: [...this.snapshot().revisions, ...rows], hasMore: next > 1 })
    })
}
