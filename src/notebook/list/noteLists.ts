import { noteInboxTag, sourceTagLabel, userTags } from '../notes/folders.ts'
import { type NotebookNote, type NotebookPage, pageOf } from '../notes/note.ts'
import { noteTitle } from '../notes/texts.ts'
import { isFiltered, type ListChoice } from '../open/ListChoice.ts'

/** The notes that were put away: in a folder or in none, but in no inbox. */
export const vaultNotes = (notes: readonly NotebookNote[]) =>
  notes.filter((note) => !noteInboxTag(pageOf(note)))

export const isPinned = (note: NotebookNote) => Boolean(pageOf(note)?.pinned)

const { compare } = new Intl.Collator()

const titleOf = (note: NotebookNote) => {
  const page = pageOf(note)
  return page ? noteTitle(page, '') : ''
}

export function sortedNotes(notes: readonly NotebookNote[], sort: ListChoice['sort']) {
  if (sort === 'updated') return [...notes].sort((a, b) => b.updated - a.updated)
  return notes
    .map((note) => ({ note, title: titleOf(note) }))
    .sort((a, b) => compare(a.title, b.title))
    .map(({ note }) => note)
}

const searchTexts = new WeakMap<NotebookPage, string>()

function searchTextOf(page: NotebookPage) {
  let text = searchTexts.get(page)
  if (text === undefined) {
    const { title, folder, markdown, tags } = page
    text = [title, folder, markdown, ...tags.map((tag) => `#${tag}`)].join('\n').toLowerCase()
    searchTexts.set(page, text)
  }
  return text
}

/** Whether a page has what is searched for, which comes trimmed and in small letters; "#" asks for a tag alone. */
function matches(page: NotebookPage, wanted: string, english: boolean) {
  if (wanted.startsWith('#')) {
    return userTags(page.tags).some((tag) => tag.toLowerCase().includes(wanted.slice(1)))
  }
  const inbox = noteInboxTag(page)
  const isInbox = inbox && sourceTagLabel(inbox, english).label.toLowerCase().includes(wanted)
  return isInbox || searchTextOf(page).includes(wanted)
}

/** What the list shows beside its folders and tags: whatever the filters leave, pinned notes first. */
export function resultList(notes: readonly NotebookNote[], choice: ListChoice, english: boolean) {
  const { source, tag, sort } = choice
  const wanted = choice.query.trim().toLowerCase()
  const found = (isFiltered(choice) ? notes : vaultNotes(notes)).filter((note) => {
    const page = pageOf(note)
    if (source !== undefined && noteInboxTag(page) !== source) return false
    if (tag !== undefined && !page?.tags.includes(tag)) return false
    return !wanted || (page !== undefined && matches(page, wanted, english))
  })
  const sorted = sortedNotes(found, sort)
  return [...sorted.filter(isPinned), ...sorted.filter((note) => !isPinned(note))]
}
