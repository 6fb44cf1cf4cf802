import { expect, test } from 'vitest'
import { draftAfterMove } from '../open/draftAfterMove.ts'
import { NoteSeal, openSealed } from '../store/cipher.ts'
import { type NotebookPage, pageOf } from './note.ts'
import { normalPage } from './pages.ts'
import { noteFromServer, noteToServer } from './serverNote.ts'

const bodyOf = (meta: object, markdown: string) =>
  `<!-- tovra-notebook-v1 ${encodeURIComponent(JSON.stringify(meta))} -->\n${markdown}`

const pageWith = (meta: object, markdown = 'one') =>
  pageOf(
    noteFromServer({
      id: 'n',
      revision: 1,
      updatedAt: 1,
      content: { title: 'Plan', body: bodyOf(meta, markdown), attachments: [] },
    })!,
  )!

const written = (page: NotebookPage) =>
  noteToServer({ id: 'n', content: { document: { page, history: [] } } }).body

const known = { folder: 'a', tags: ['b'], pinned: true }

test.each([
  ['a colour and a reminder', { ...known, color: '#fa0', remindAt: 7 }],
  ['a lock of another kind', { ...known, cipher: { alg: 'later', data: 'x' } }],
])('what is typed in a note leaves it %s', (_, meta) => {
  const page = normalPage({ ...pageWith(meta), markdown: 'two' })
  expect(written(page)).toBe(bodyOf(meta, 'two'))
})

test('a note without tags says null for them', () => {
  expect(pageWith({ folder: 'a', tags: null })).toMatchObject({ folder: 'a', tags: [], markdown: 'one' })
})

test('a draft takes the colour that its note got meanwhile, and is locked with it', async () => {
  const [before, now] = [pageWith({ ...known, color: 'red' }), pageWith({ ...known, color: 'blue' })]
  const page = draftAfterMove({ ...before, markdown: 'two' }, before, now)!
  expect(written(page)).toBe(bodyOf({ ...known, color: 'blue' }, 'two'))
  const cipher = await new NoteSeal('open').seal({ page, history: [] }, 'n')
  expect((await openSealed(cipher, 'open', 'n')).page).toEqual(page)
})
