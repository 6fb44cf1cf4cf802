import { fnv1a } from '#shared/text/fnv1a.ts'
import type { EarlierPage, NotebookNote } from '../notes/note.ts'

/**
 * Notes lie together in so many lists: one for each note would take long to read, and a single one long to write
 * whenever somebody stops typing. Their earlier pages, which can be long and change less often, have lists of their own.
 */
const count = 64

interface History {
  id: string
  history: readonly EarlierPage[]
}

export type NoteList = readonly (History | NotebookNote)[]

/** The end of an id is as random as the whole. */
const listOf = (id: string) => fnv1a(id.slice(-4)) % count

const historyOf = (note: NotebookNote | undefined) => note?.content.document?.history ?? []

const sameItems = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((item, index) => item === other[index])

const withHistory = (note: NotebookNote, history: readonly EarlierPage[]): NotebookNote => {
  const { document } = note.content
  return document ? { ...note, content: { document: { ...document, history } } } : note
}

/** The lists that have to be written once some notes have changed, by their numbers. */
export function changedLists(
  former: ReadonlyMap<string, NotebookNote>,
  notes: ReadonlyMap<string, NotebookNote>,
  touched: Iterable<string>,
): ReadonlyMap<number, NoteList> {
  const lists = new Map<number, (History | NotebookNote)[]>()
  for (const id of touched) {
    lists.set(listOf(id), [])
    if (!sameItems(historyOf(former.get(id)), historyOf(notes.get(id)))) lists.set(count + listOf(id), [])
  }
  for (const note of notes.values()) {
    const [list, history] = [listOf(note.id), historyOf(note)]
    lists.get(list)?.push(history.length > 0 ? withHistory(note, []) : note)
    if (history.length > 0) lists.get(count + list)?.push({ id: note.id, history })
  }
  return lists
}

/** The notes of all lists, each with its earlier pages. */
export function notesIn(lists: readonly NoteList[]): NotebookNote[] {
  const histories = new Map<string, readonly EarlierPage[]>()
  const notes: NotebookNote[] = []
  for (const row of lists.flat()) {
    if ('history' in row) histories.set(row.id, row.history)
    else notes.push(row)
  }
  return notes.map((note) => {
    const history = histories.get(note.id)
    return history ? withHistory(note, history) : note
  })
}
