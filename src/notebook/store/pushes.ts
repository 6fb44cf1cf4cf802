import { sameJson } from '#shared/sameJson.ts'
import { boundId, type NotebookNote, type ServerContent } from '../notes/note.ts'
import { noteFromServer, noteToServer, type ServerRow } from '../notes/serverNote.ts'
import type { NotebookEdit } from './NotebookEdit.ts'

/** One change on its way to the relay. */
export interface Push {
  id: string
  version: number
  mutation: string
  content: ServerContent | null
}

/** What is to be sent of a note: first that which got no answer, word for word. */
export function beginPush(notebook: NotebookEdit, id: string): Push | undefined {
  const note = notebook.note(id)
  if (!note?.mutation) return undefined
  const { version, mutation, unanswered } = note
  if (unanswered) return { id, version, ...unanswered }
  if (!note.sent) notebook.put({ ...note, sent: true })
  return { id, version, mutation, content: note.deleted ? null : noteToServer(note) }
}

/** What the push was about, unless another answer was quicker. */
function pushedNote(notebook: NotebookEdit, { id, version }: Push) {
  const note = notebook.note(id)
  return note?.mutation && note.version === version ? note : undefined
}

const settled = ({ sent: _, unanswered: __, ...note }: NotebookNote): NotebookNote => note

/** The relay has the change. One that was made meanwhile stays pending, now based on the new revision. */
export function acceptPush(notebook: NotebookEdit, push: Push, revision: number) {
  const note = pushedNote(notebook, push)
  if (!note) return
  if (note.mutation !== push.mutation) notebook.put({ ...settled(note), version: revision })
  else if (note.deleted) notebook.remove(note.id)
  else notebook.put({ ...settled(note), version: revision, mutation: null })
}

/** The relay surely doesn't have the change, and won't take it. */
export function refusePush(notebook: NotebookEdit, push: Push) {
  const note = pushedNote(notebook, push)
  if (!note) return
  if (note.deleted && note.version === 0) notebook.remove(note.id)
  else notebook.put(settled(note))
}

/**
 * Another device was quicker: its text takes the note's place, and the one from here becomes a note of its own. Tells
 * whether it did. A deletion gives way, and a text that is the same needs no copy.
 */
export function yieldToServer(notebook: NotebookEdit, push: Push, current: ServerRow | undefined) {
  const note = pushedNote(notebook, push)
  if (!note) return false
  if (!note.deleted && current && sameJson(current.content, noteToServer(note))) {
    notebook.put({ ...settled(note), version: current.revision, mutation: null })
    return false
  }
  if (!note.deleted) {
    const copy = { ...settled(note), id: notebook.newId(), sourceId: boundId(note), version: 0 }
    notebook.put({ ...copy, mutation: notebook.newId() })
  }
  notebook.remove(note.id)
  const next = current && noteFromServer(current, note.deleted && note)
  if (next) notebook.put(toldApart(next, note))
  return !note.deleted
}

/** The texts of a note are told apart by their times, and two devices may have stored theirs in the same moment. */
const toldApart = (note: NotebookNote, former: NotebookNote | undefined) =>
  note.updated === former?.updated ? { ...note, updated: note.updated + 1 } : note

/** Takes over what another device made of a note, unless there is something newer here. */
export function applyServerNote(notebook: NotebookEdit, row: ServerRow) {
  const stored = notebook.note(row.id)
  if (stored && (stored.mutation || stored.version >= row.revision)) return
  const note = noteFromServer(row, stored)
  if (note) notebook.put(toldApart(note, stored))
  else notebook.remove(row.id)
}
