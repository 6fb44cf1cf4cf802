import { useStore } from '#ui/useStore.ts'
import { useOpenNote } from '../list/useOpenNote.ts'
import { type NotebookNote, pageOf } from '../notes/note.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'

/** The page of a note, or of the open one, whose draft is newer than what is stored. */
export function usePageOf(desk: NotebookDesk, note: NotebookNote | undefined) {
  const isOpen = useStore(desk.pages, ({ open }) => note === undefined || open.at(-1)?.id === note.id)
  const draft = useOpenNote(desk, ({ draft }) => draft)
  const stored = useStore(desk.notebook, ({ notes }) => notes.find(({ id }) => id === note?.id))
  return isOpen ? draft : stored && pageOf(stored)
}
