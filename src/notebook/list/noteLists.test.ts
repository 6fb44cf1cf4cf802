/*
 * Checks resultList and folderTree against one small set of notes. The cases share that set and
 * the counter behind its dates, so adding or moving a note can change the expected order in
 * several of them.
 */
import { expect, test } from 'vitest'
import { folderTree } from '../folders/folderTree.ts'
import { type NotebookNote, type NotebookPage, newNotebookPage } from '../notes/note.ts'
import { firstChoice, type ListChoice } from '../open/ListChoice.ts'
import { resultList } from './noteLists.ts'

/**
 * Each note made is newer than the one before: locked gets 1, plan 2, and Alpha 6.
 */
let at = 0

function note(id: string, page: Partial<NotebookPage> = {}): NotebookNote {
  const document = { page: { ...newNotebookPage(id), ...page }, history: [] }
  return { id, version: 1, updated: ++at, mutation: null, content: { document } }
}

/**
 * Has a cipher in place of a document, so there is no page: its title sorts as empty, and no
 * search finds it.
 */
const locked: NotebookNote = {
  ...note('locked'),
  content: { cipher: { salt: '', iv: '', data: '' } },
}
/**
 * Both reply and kept bear the tag of an inbox, but kept lies in a folder and so counts as put
 * away.
 */
const notes = [
  note('plan', { tags: ['Work', '计划'], folder: '工作/例会', pinned: true }),
  note('talk', { markdown: 'about\u00a0#wor things, **bold** ones', folder: '工作' }),
  note('reply', { tags: ['来自于AI'] }),
  note('kept', { tags: ['来自于AI'], folder: '工作' }),
  locked,
  note('Alpha'),
]

// Each row gives a name, what differs from firstChoice, the expected ids in order, and whether
// labels are in English.
test.each<[string, Partial<ListChoice>, string[], boolean?]>([
  ['all but the inboxes, pinned ones first', {}, ['plan', 'Alpha', 'kept', 'talk', 'locked']],
  ['by title', { sort: 'title' }, ['plan', 'locked', 'Alpha', 'kept', 'talk']],
  ['an inbox', { source: '来自于AI' }, ['reply']],
  ['a tag', { tag: 'Work' }, ['plan']],
  ['part of a tag finds no text', { query: ' #WOR' }, ['plan']],
  ['the tag of an inbox is none of the user', { query: '#来自于' }, []],
  ['a word of the text', { query: 'ABOUT' }, ['talk']],
  ['words between which a page has put another blank', { query: 'about #wor' }, ['talk']],
  ['words of which one is bold', { query: 'things, bold ones' }, ['talk']],
  ['a folder', { query: '例会' }, ['plan']],
  ['the name of an inbox', { query: '来自 AI' }, ['reply']],
  ['and in English', { query: 'from ai' }, ['reply'], true],
  ['a locked note shows nothing to search in', { query: '已加密' }, []],
  ['a search reaches into the inboxes', { query: 'reply' }, ['reply']],
  ['signs are searched for as they are', { query: 'a.*t (' }, []],
  ['a text that somebody pasted is searched for too', { query: '(talk'.repeat(90_000) }, []],
])('the list has %s', (_, choice, ids, english = false) => {
  expect(resultList(notes, { ...firstChoice, ...choice }, english).map(({ id }) => id)).toEqual(ids)
})

test('the tree counts what lies deeper, and shows a pinned note in both places', () => {
  const { pinned, rows } = folderTree(notes, ['空的/里面'], { sort: 'updated', collapsed: new Set(['空的']) })
  expect(pinned.map(({ key }) => key)).toEqual(['pinned plan'])
  const shown = rows.map((row) =>
    row.kind === 'folder' ? `${row.path} ${row.count}` : row.kind === 'note' ? row.note.id : 'nothing',
  )
  // Three notes lie in or below the first folder, one of them deeper. The collapsed folder hides
  // its child, and loose notes follow, newest first.
  expect(shown).toEqual([
    '工作 3',
    '工作/例会 1',
    'plan',
    'kept',
    'talk',
    '空的 0',
    'Alpha',
    'reply',
    'locked',
  ])
  // An open folder without content gets a row of its own that says so, at the depth of that
  // folder.
  const open = folderTree([], ['a/b'], { sort: 'updated', collapsed: new Set() }).rows
  expect(open.map(({ kind, depth }) => `${kind} ${depth}`)).toEqual(['folder 0', 'folder 1', 'nothing 1'])
})

// The path has 100,000 levels; the note must still come out as the last row.
test('a broken path is no deeper than the tree can show', () => {
  const { rows } = folderTree([note('deep', { folder: 'a/'.repeat(100_000) })], [], firstChoice)
  expect(rows.length).toBeLessThan(100)
  expect(rows.at(-1)).toMatchObject({ kind: 'note' })
})
