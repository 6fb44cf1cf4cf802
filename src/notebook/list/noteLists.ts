import { noteInboxTag, sourceTagLabel, userTags } from '../notes/folders.ts'
import { type NotebookNote, type NotebookPage, pageOf } from '../notes/note.ts'
import { noteTitle } from '../notes/texts.ts'
import { isFiltered, type ListChoice } from '../open/ListChoice.ts'
import type { NotebookView } from '../store/Notebook.ts'

/** Until the relay has said what there is, nobody knows that there is nothing. */
export const isNothingKnown = ({ folders, loaded, notes, sync: { status } }: NotebookView) =>
  notes.length + folders.length === 0 && (!loaded || status === 'idle' || status === 'offline')

/** The notes that were put away: in a folder or in none, but in no inbox. */
export const vaultNotes = (notes: readonly NotebookNote[]) =>
  notes.filter((note) => !noteInboxTag(pageOf(note)))

export const isPinned = (note: NotebookNote) => Boolean(pageOf(note)?.pinned)

const { compare } = new Intl.Collator()

const titleOf = (note: NotebookNote) => {
  const page = pageOf(note)
  return page ? noteTitle(page, '') : ''
}

function sortNotes(notes: readonly NotebookNote[], sort: ListChoice['sort']) {
  if (sort === 'updated') return [...notes].sort((a, b) => b.updated - a.updated)
  return notes
    .map((note) => ({ note, title: titleOf(note) }))
    .sort((a, b) => compare(a.title, b.title))
    .map(({ note }) => note)
}

const sortedLists = {
  updated: new WeakMap<readonly NotebookNote[], readonly NotebookNote[]>(),
  title: new WeakMap<readonly NotebookNote[], readonly NotebookNote[]>(),
}

/** Sorted once, however often somebody searches in them or folds a folder. */
export function sortedNotes(notes: readonly NotebookNote[], sort: ListChoice['sort']) {
  const sorted = sortedLists[sort].get(notes) ?? sortNotes(notes, sort)
  sortedLists[sort].set(notes, sorted)
  return sorted
}

/** A longer one, such as somebody may paste, makes no pattern. */
const longestQuery = 1000

/**
 * In capital or small letters alike: a pattern finds that many times sooner than it takes to make texts small. What was
 * copied from pages and documents has blanks of other kinds.
 */
const patternOf = (text: string) =>
  new RegExp(
    text
      .slice(0, longestQuery)
      .replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
      .replace(/\s+/g, '\\s+'),
    'i',
  )

/** Whoever searches for "我喜欢你" has read it, though one word is bold. */
const withoutMarks = (markdown: string) => markdown.replace(/[*_~`]+/g, '')

/** Tells whether a page has what is searched for; "#" asks for a tag alone. */
function searchFor(query: string, english: boolean): (page: NotebookPage) => boolean {
  if (query.startsWith('#')) {
    const tagPattern = patternOf(query.slice(1))
    return ({ tags }) => userTags(tags).some((tag) => tagPattern.test(tag))
  }
  const pattern = patternOf(query)
  return (page) => {
    const inbox = noteInboxTag(page)
    const label = inbox ? sourceTagLabel(inbox, english).label : ''
    const texts = [page.title, page.folder, label, page.markdown, ...page.tags.map((tag) => `#${tag}`)]
    return texts.some((text) => pattern.test(text)) || pattern.test(withoutMarks(page.markdown))
  }
}

/** What the list shows beside its folders and tags: whatever the filters leave, pinned notes first. */
export function resultList(notes: readonly NotebookNote[], choice: ListChoice, english: boolean) {
  const { source, tag, sort } = choice
  const query = choice.query.trim()
  const isFound = searchFor(query, english)
  const sorted = sortedNotes(notes, sort)
  const found = (isFiltered(choice) ? sorted : vaultNotes(sorted)).filter((note) => {
    const page = pageOf(note)
    if (source !== undefined && noteInboxTag(page) !== source) return false
    if (tag !== undefined && !page?.tags.includes(tag)) return false
    return !query || (page !== undefined && isFound(page))
  })
  return [...found.filter(isPinned), ...found.filter((note) => !isPinned(note))]
}
