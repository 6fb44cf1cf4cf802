import { type NotebookNote, newNotebookPage, type ServerContent } from '../notes/note.ts'
import { contentDigest, noteToServer } from '../notes/serverNote.ts'
import type { NotebookEdit } from './NotebookEdit.ts'

/** One change on its way to the relay. */
export interface Push {
  id: string
  version: number
  mutation: string
  content: ServerContent | null
  /** It says what somebody wrote, for all to read. */
  isReadable: boolean
}

/** What is to be sent of a note: its newest change, whatever became of earlier ones. */
export function beginPush(notebook: NotebookEdit, id: string): Push | undefined {
  const note = notebook.note(id)
  if (!note?.mutation) return undefined
  if (!note.sent) notebook.put({ ...note, sent: true })
  const { version, mutation, deleted, content } = note
  if (!deleted)
    return { id, version, mutation, content: noteToServer(note), isReadable: content.document !== undefined }
  if (version > 0) return { id, version, mutation, content: null, isReadable: false }
  // The relay may have the note or get it yet. An empty one in its place keeps it out, and can be deleted.
  const empty = noteToServer({ id, content: { document: { page: newNotebookPage(), history: [] } } })
  return { id, version, mutation: notebook.newId(), content: empty, isReadable: false }
}

/** Whether a text was locked or deleted while it was on its way. */
export const isWithdrawn = (push: Push, note: NotebookNote | undefined) =>
  push.isReadable && (!note || note.deleted === true || note.content.cipher !== undefined)

/** What the push was about, unless another answer was quicker. */
export function pushedNote(notebook: NotebookEdit, { id, version }: Push) {
  const note = notebook.note(id)
  return note?.mutation && note.version === version ? note : undefined
}

/** The note without what is only known of a change that is under way. */
export const settled = ({ moved: _, sent: __, unanswered: ___, ...note }: NotebookNote): NotebookNote => note

/** "again" means that more of the same note can be sent at once; "copied" that a text of this device became a note of its own. */
export type Outcome = 'again' | 'copied' | 'done'

/** The relay has the change. One that was made meanwhile stays pending, now based on the new revision. */
export function acceptPush(notebook: NotebookEdit, push: Push, revision: number): Outcome {
  const note = pushedNote(notebook, push)
  if (!note) return 'done'
  if (note.mutation !== push.mutation) {
    notebook.put({ ...settled(note), version: revision })
    return note.deleted ? 'again' : 'done'
  }
  if (note.deleted) notebook.remove(note.id)
  else notebook.put({ ...settled(note), version: revision, mutation: null })
  return 'done'
}

/** The relay surely doesn't have the change, and won't take it; it may still have earlier ones. */
export function refusePush(notebook: NotebookEdit, push: Push) {
  const note = pushedNote(notebook, push)
  if (!note) return
  const refused = contentDigest(push.content)
  const unanswered = note.unanswered?.filter((digest) => digest !== refused) ?? []
  if (note.deleted && note.version === 0 && unanswered.length === 0) notebook.remove(note.id)
  else notebook.put({ ...settled(note), ...(unanswered.length > 0 && { unanswered }) })
}
