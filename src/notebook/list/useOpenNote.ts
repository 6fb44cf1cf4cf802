import { useStore } from '#ui/useStore.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import type { OpenNoteView } from '../open/OpenNote.ts'

const none = { subscribe: () => () => {}, snapshot: () => undefined }

/** What is known of the open note, if there is one. */
export function useOpenNote<Part>(desk: NotebookDesk, pick: (view: OpenNoteView) => Part): Part | undefined {
  const note = useStore(desk.pages, ({ open }) => open.at(-1))
  return useStore<OpenNoteView | undefined, Part | undefined>(note ?? none, (view) => view && pick(view))
}
