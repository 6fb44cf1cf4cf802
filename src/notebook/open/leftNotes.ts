import type { Notebook } from '../store/Notebook.ts'
import type { OpenNote } from './OpenNote.ts'

/** Notes that were left before they could be stored, or while a picture was on its way to them, until all is there. */
const leftNotes = new WeakMap<Notebook, Set<OpenNote>>()

export function noteWasLeft(note: OpenNote) {
  const isWhole = () => !note.snapshot().isDirty && !note.snapshot().isAddingPicture
  if (isWhole()) return
  const left = leftNotes.get(note.notebook) ?? new Set()
  leftNotes.set(note.notebook, left.add(note))
  const stop = note.subscribe(() => {
    if (!isWhole()) return
    left.delete(note)
    stop()
  })
}

/** Whoever comes back to such a note finds what was written, and locks or deletes that too. */
export const unstoredNote = (notebook: Notebook, id: string) =>
  [...(leftNotes.get(notebook) ?? [])].find((note) => note.id === id)
