import { fnv1a } from '#shared/text/fnv1a.ts'
import type { EarlierPage, NotebookNote } from '../notes/note.ts'

/**
 * Notes lie together in so many lists: one for each note would take long to read, and a single one long to write
 * whenever somebody stops typing. What their cards don't show has lists of its own: the rest of their texts, which is
 * most of it, so that the cards are there first, and their earlier pages, which change less often.
 */
const count = 64
/** Of a text, its card shows less than so many characters. */
const cardLength = 300

interface Rest {
  id: string
  rest: string
}

interface History {
  id: string
  history: readonly EarlierPage[]
}

export type StoredList = readonly (History | NotebookNote | Rest)[]

/** The end of an id is as random as the whole. */
const listOf = (id: string) => fnv1a(id.slice(-4)) % count

const textOf = (note: NotebookNote | undefined) => note?.content.document?.page.markdown ?? ''
const historyOf = (note: NotebookNote | undefined) => note?.content.document?.history ?? []

const sameItems = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((item, index) => item === other[index])

function withText(note: NotebookNote, markdown: string, history: readonly EarlierPage[]): NotebookNote {
  const { document } = note.content
  return document
    ? { ...note, content: { document: { page: { ...document.page, markdown }, history } } }
    : note
}

/** The lists that have to be written once some notes have changed, by their numbers. */
export function changedLists(
  former: ReadonlyMap<string, NotebookNote>,
  notes: ReadonlyMap<string, NotebookNote>,
  touched: Iterable<string>,
): ReadonlyMap<number, StoredList> {
  const lists = new Map<number, (History | NotebookNote | Rest)[]>()
  for (const id of touched) {
    const [before, now] = [former.get(id), notes.get(id)]
    lists.set(listOf(id), [])
    if (!sameItems(historyOf(before), historyOf(now))) lists.set(count + listOf(id), [])
    if (textOf(before) !== textOf(now)) lists.set(2 * count + listOf(id), [])
  }
  for (const note of notes.values()) {
    const list = listOf(note.id)
    if (!lists.has(list)) continue
    const [text, history] = [textOf(note), historyOf(note)]
    lists.get(list)?.push(withText(note, text.slice(0, cardLength), []))
    if (history.length > 0) lists.get(count + list)?.push({ id: note.id, history })
    if (text.length > cardLength)
      lists.get(2 * count + list)?.push({ id: note.id, rest: text.slice(cardLength) })
  }
  return lists
}

/** The numbers of all lists that have something of these notes. */
export const listsWith = (ids: readonly string[]) =>
  [...new Set(ids.map(listOf))].flatMap((list) => [list, count + list, 2 * count + list])

/** The numbers of the lists that have the cards, and of all others, in portions that hold up nobody for long. */
export const cardLists = [0, count - 1] as const
export const otherLists = Array.from({ length: count / 4 }, (_, portion) => {
  const first = count + portion * 8
  return [first, first + 7] as const
})

/** The notes of all lists, each with its whole text and its earlier pages. */
export function notesIn(lists: readonly StoredList[]): NotebookNote[] {
  const rests = new Map<string, string>()
  const histories = new Map<string, readonly EarlierPage[]>()
  const notes: NotebookNote[] = []
  for (const row of lists.flat()) {
    if ('history' in row) histories.set(row.id, row.history)
    else if ('rest' in row) rests.set(row.id, row.rest)
    else notes.push(row)
  }
  return notes.map((note) => {
    const [rest, history] = [rests.get(note.id), histories.get(note.id)]
    return rest || history ? withText(note, textOf(note) + (rest ?? ''), history ?? []) : note
  })
}
