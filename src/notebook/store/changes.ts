import {
  inOrder,
  isWithin,
  normalizeFolderPath,
  parentOf,
  renamedPath,
  withAncestors,
} from '../notes/folders.ts'
import { boundId, type NotebookNote, type NotebookPage, type NoteContent, pageOf } from '../notes/note.ts'
import type { NotebookEdit } from './NotebookEdit.ts'

export interface NoteEdit {
  id: string
  /** The record that the edit began with; nothing for a new note. */
  base: NotebookNote | undefined
  content: NoteContent
  /** Attachments that the text refers to; those it once had stay. */
  attachments?: readonly string[]
}

export interface SavedNote {
  note: NotebookNote
  /** The stored note had changed meanwhile, so this became another one. */
  forked: boolean
}

/**
 * Stores a text in the note that it belongs to. Where that has changed since, or is gone, the text becomes a note of its
 * own: the one that a conflict at the relay has already made of its last save, if there is one.
 */
export function saveNoteContent(notebook: NotebookEdit, edit: NoteEdit): SavedNote {
  const { id, base, content, attachments = [] } = edit
  const stored = notebook.note(id)
  if (isUnchanged(stored, base)) {
    const note = { ...(stored ?? { version: 0 }), id, content }
    return { note: notebook.putChanged(withAttachments(note, attachments)), forked: false }
  }
  const copy = notebook.notes().find((note) => isCopyOf(note, base))
  const own = copy ?? {
    id: notebook.newId(),
    version: 0,
    sourceId: boundId(base ?? edit),
    ...(base?.attachments && { attachments: base.attachments }),
  }
  return { note: notebook.putChanged(withAttachments({ ...own, content }, attachments)), forked: true }
}

function isUnchanged(stored: NotebookNote | undefined, base: NotebookNote | undefined) {
  const isOtherChange = Boolean(stored?.mutation) && stored?.mutation !== base?.mutation
  return stored?.updated === base?.updated && !isOtherChange
}

/** Whether the note holds what the other one held, having been split off from it. */
export const isCopyOf = (note: NotebookNote, former: NotebookNote | undefined) =>
  former !== undefined &&
  note.id !== former.id &&
  !note.deleted &&
  note.sourceId === boundId(former) &&
  note.updated === former.updated

type Changed = Omit<NotebookNote, 'mutation' | 'updated'>

function withAttachments(note: Changed, more: readonly string[]): Changed {
  const attachments = [...new Set([...(note.attachments ?? []), ...more])]
  return attachments.length > 0 ? { ...note, attachments } : note
}

/** Changes the page of a note that nobody has open; a locked one shows none. */
export function changeNotePage(
  notebook: NotebookEdit,
  id: string,
  change: (page: NotebookPage) => NotebookPage,
) {
  const note = notebook.note(id)
  const { document } = note?.content ?? {}
  if (!note || note.deleted || !document) return false
  const page = change(document.page)
  if (page === document.page) return false
  notebook.putChanged({ ...note, content: { document: { ...document, page } } })
  return true
}

/**
 * Removes a note that the relay surely never had; any other is marked until the relay has confirmed it. Where another
 * device has changed the note since it was seen, the relay is asked to delete what was seen: it refuses, and the newer
 * text comes back. What a conflict has made a note of its own is deleted there.
 */
export function deleteNote(notebook: NotebookEdit, seen: NotebookNote) {
  const note = notebook.notes().find((other) => isCopyOf(other, seen)) ?? notebook.note(seen.id)
  if (!note || note.deleted) return
  const isTheirs = !note.mutation && note.updated !== seen.updated
  if (note.version === 0 && !note.sent && !note.unanswered) notebook.remove(note.id)
  else notebook.putChanged({ ...note, version: isTheirs ? seen.version : note.version, deleted: true })
}

export function createNotebookFolder(notebook: NotebookEdit, path: string) {
  notebook.folders = inOrder([...notebook.folders, ...withAncestors(normalizeFolderPath(path))])
}

export function renameNotebookFolder(notebook: NotebookEdit, from: string, to: string) {
  const [former, next] = [normalizeFolderPath(from), normalizeFolderPath(to)]
  if (!former || !next || former === next) return
  const moved = (path: string) => renamedPath(normalizeFolderPath(path), former, next)
  notebook.folders = inOrder([...notebook.folders.map(moved).filter(Boolean), next])
  moveNotes(notebook, former, moved)
}

/** The notes of the folder, and of all below it, move to the folder above. */
export function removeNotebookFolder(notebook: NotebookEdit, path: string) {
  const removed = normalizeFolderPath(path)
  if (!removed) return
  notebook.folders = notebook.folders.filter((folder) => !isWithin(folder, removed))
  moveNotes(notebook, removed, () => parentOf(removed))
}

function moveNotes(notebook: NotebookEdit, from: string, moved: (path: string) => string) {
  for (const note of notebook.notes()) {
    const folder = normalizeFolderPath(pageOf(note)?.folder ?? '')
    if (isWithin(folder, from))
      changeNotePage(notebook, note.id, (page) => ({ ...page, folder: moved(folder) }))
  }
}

/**
 * An earlier app has left whole texts beside some notes, which are nowhere in clear once those are written again. Others
 * that were split from one another got the same time when their folder was renamed.
 */
export function mendEarlierNotes(notebook: NotebookEdit) {
  const known = new Set<string>()
  for (const note of notebook.notes()) {
    const text = `${note.updated} ${boundId(note)}`
    if (known.has(text)) notebook.putApart(note)
    else if (note.unanswered) notebook.put(note)
    known.add(text)
  }
}
