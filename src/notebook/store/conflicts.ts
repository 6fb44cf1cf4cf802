import { sameJson } from '#shared/sameJson.ts'
import { boundId, type NotebookNote, type NotebookPage, pageOf } from '../notes/note.ts'
import { contentDigest, noteFromServer, type ServerRow } from '../notes/serverNote.ts'
import { draftAfterMove } from '../open/draftAfterMove.ts'
import { changeNotePage } from './changes.ts'
import type { NotebookEdit } from './NotebookEdit.ts'
import { acceptPush, type Outcome, type Push, pushedNote, settled } from './pushes.ts'

/** Whether the relay's text came from here, and only its answer was lost: then the note goes on from there. */
function goOnFrom(notebook: NotebookEdit, note: NotebookNote, { content, revision }: ServerRow) {
  const isOwn = content !== null && note.unanswered?.includes(contentDigest(content))
  if (isOwn) notebook.put({ ...settled(note), version: revision })
  return isOwn === true
}

/** Whether another device has only moved what the text from here was written over: then the note goes along. */
function goAlong(notebook: NotebookEdit, note: NotebookNote, current: ServerRow) {
  const theirs = noteFromServer(current)
  const [own, moved] = [pageOf(note), theirs && pageOf(theirs)]
  const { document } = note.content
  if (note.deleted || note.moved || !document || !own || !moved) return false
  const [page] = document.history.flatMap(({ page }) => draftAfterMove(own, page, moved) ?? [])
  if (!page) return false
  notebook.putChanged({
    ...settled(note),
    version: current.revision,
    content: { document: { ...document, page } },
  })
  return true
}

/**
 * The relay has another text than the one that the push was based on. Unless that came from here, another device was
 * quicker: its text takes the note's place, and the one from here becomes a note of its own. A deletion gives way.
 * Whoever has only moved a note moves the text from there, and brings nothing back that was locked or deleted.
 */
export function yieldToServer(notebook: NotebookEdit, push: Push, current: ServerRow | undefined): Outcome {
  const note = pushedNote(notebook, push)
  if (!note) return 'done'
  if (current?.content && sameJson(current.content, push.content))
    return acceptPush(notebook, push, current.revision)
  if (current && (goOnFrom(notebook, note, current) || goAlong(notebook, note, current))) return 'again'
  const givesWay = note.deleted || (note.moved && current !== undefined)
  const theirs = current && noteFromServer(current, givesWay ? note : undefined)
  if (!givesWay) {
    const copy = { ...settled(note), id: notebook.newId(), sourceId: boundId(note), version: 0 }
    notebook.put({ ...copy, mutation: notebook.newId() })
  }
  if (theirs) notebook.putApart(theirs)
  else notebook.remove(note.id)
  if (!givesWay) return 'copied'
  const own = note.deleted ? undefined : pageOf(note)
  if (!own) return 'done'
  const { folder, pinned, tags } = own
  const move = (page: NotebookPage) =>
    draftAfterMove({ ...page, folder, pinned, tags }, { ...page, ...note.moved }, page) ?? page
  return changeNotePage(notebook, note.id, move) ? 'again' : 'done'
}

/**
 * Takes over what another device made of a note, unless there is something newer here. Answers whether the row has been
 * dealt with: while an answer is missing, nobody knows yet whether the change from here comes before it. `beside` is what
 * the phone has of a new note from another region.
 */
export function applyServerNote(notebook: NotebookEdit, row: ServerRow, beside?: NotebookNote) {
  const stored = notebook.note(row.id)
  if (stored && stored.version >= row.revision) return true
  if (stored?.mutation)
    return goOnFrom(notebook, stored, row) || (!stored.sent && stored.unanswered === undefined)
  const note = noteFromServer(row, stored ?? beside)
  if (note) notebook.putApart(note)
  else notebook.remove(row.id)
  return true
}
