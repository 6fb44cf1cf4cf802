/*
 * Checks the document half of a knowledge library: the folder tree, the test a file must pass
 * before it is uploaded, and the store that loads, uploads, deletes and retries. The tree and
 * upload checks are called directly with fixed values. The store tests drive a KnowledgeDocuments
 * through a fake command function whose answers can be swapped between calls. The toast is mocked,
 * so a failure told in the store's snapshot can be told apart from one told outside the page.
 */
import { expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { defaultDocTypes, docMaxBytes } from '#shared/files/documentTypes.ts'
import { showToast } from '#ui/layers/toast.ts'
import { findDocuments, readDocuments } from './documentRecords.ts'
import { goToFolder, treeRows, treeTop } from './documentTree.ts'
import { KnowledgeDocuments } from './KnowledgeDocuments.ts'
import { uploadProblem } from './uploadProblem.ts'

vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))
// The expected messages below are Chinese, so the language is fixed before a text is made.
setLocale('zh')

/**
 * The first path climbs out of the library, and the last record has no id. The tree tests rely on
 * the first landing at the root under its name and on the last not showing up.
 */
const { docs } = readDocuments({
  docs: [
    { id: '1', filename: 'x.md', relativePath: '../x.md', status: 'ready' },
    { id: '2', filename: 'deep.md', relativePath: 'b/c/deep.md', status: 'odd' },
    { id: '3', filename: 'a.md', relativePath: 'a/a.md', status: 'parsing' },
    { filename: 'broken' },
  ],
})

test('the tree shows what is unfolded, folders first, and a path that leads elsewhere at the root', () => {
  const shown = (open: string[]) =>
    treeRows(docs, new Set(open)).map(({ folder, document, depth }) => [
      folder?.path ?? document?.name,
      depth,
    ])
  expect(shown([])).toEqual([
    ['a', 0],
    ['b', 0],
    ['x.md', 0],
  ])
  // With b open its folder b/c follows at depth 1, and as that is open too, deep.md comes at depth
  // 2, before the root's own x.md.
  expect(shown(['b', 'b/c'])).toEqual([
    ['a', 0],
    ['b', 0],
    ['b/c', 1],
    ['deep.md', 2],
    ['x.md', 0],
  ])
  // The search ignores case and outer spaces, and finds a document by the folder it lies in.
  expect(findDocuments(docs, ' B/C ').map(({ id }) => id)).toEqual(['2'])
})

test('whoever goes to a folder sees it, with all that hold it unfolded', () => {
  // The folder above, b, is unfolded through foldersAbove; b/c itself is added only because the
  // last argument is true.
  const place = goToFolder({ ...treeTop, isFolded: true }, 'b/c', true)
  expect(place).toEqual({ folder: 'b/c', open: new Set(['b', 'b/c']), isFolded: false })
  // False takes out just the folder itself, so b stays open and b/c remains in sight.
  expect(goToFolder(place, 'b/c', false).open).toEqual(new Set(['b']))
})

const place = { inboxDir: '/in', folder: '', hasFolders: true, types: defaultDocTypes }
const updateDesktop = '当前电脑不支持此文件格式，请更新电脑端以启用 DOC / XLS / PPT / PPTX。'

// Each row changes one thing against the place above. The size limit is inclusive: docMaxBytes
// passes, and one byte more is refused.
test.each([
  ['a document', 'a.PDF', 1, {}, undefined],
  ['one as large as may be', 'a.pdf', docMaxBytes, {}, undefined],
  ['one byte more', 'a.pdf', docMaxBytes + 1, {}, '文件太大（上限 64MB）'],
  ['a kind for newer computers', 'a.pptx', 1, {}, updateDesktop],
  ['no document', 'a.zip', 1, {}, '不支持此文件格式。可上传：PDF / DOCX / XLSX / MD / TXT'],
  ['no way in', 'a.md', 1, { inboxDir: '' }, '那台电脑版本过旧,还不支持手机上传(升级后重进本页)'],
  ['a name that leads elsewhere', 'C:a.md', 1, {}, '文件名无效，请重命名后再上传。'],
])('%s is uploaded or refused', (_, name, size, other, problem) => {
  expect(uploadProblem({ name, size }, { ...place, ...other })).toBe(problem)
})

function library() {
  const answers: Record<string, unknown> = {
    'kb.docs': { docs: [], features: { relativePaths: true } },
    'fs.mkdir': {},
    'fs.writeChunk': { done: true, path: '/in/a.md' },
    'kb.docAdd': {},
  }
  // Answers are looked up at the time of the call, so a test can replace one midway; an Error put
  // there is thrown instead of returned.
  const call = vi.fn(async (method: string, _?: object) => {
    if (answers[method] instanceof Error) throw answers[method]
    return answers[method]
  })
  const onChanged = vi.fn()
  return { answers, call, onChanged, store: new KnowledgeDocuments({ call, kbId: 'k', onChanged }) }
}

test('a file goes into the folder where one is', async () => {
  const { store, call, onChanged } = library()
  await store.load()
  await store.upload(new File(['text'], 'a.md'), 'b/c', '/home/in')
  // The path is the one the write answered with, while the folder only appears in relativePath.
  expect(call).toHaveBeenCalledWith('kb.docAdd', { kbId: 'k', path: '/in/a.md', relativePath: 'b/c/a.md' })
  expect(onChanged).toHaveBeenCalledTimes(1)
  expect(store.snapshot().upload).toBeUndefined()
})

test('an upload that failed is told until the next one goes, also once its computer is back', async () => {
  const { answers, call, store } = library()
  await store.load()
  const { 'fs.writeChunk': taken } = answers
  answers['fs.writeChunk'] = new Error('磁盘已满')
  await store.upload(new File(['text'], 'a.md'), '', '/home/in')
  // This clears the message of a refused order, as a later test shows, but must leave that of a
  // failed upload.
  store.computerIsBack()
  expect(store.snapshot()).toMatchObject({ actionError: '上传失败：磁盘已满', upload: undefined })
  answers['fs.writeChunk'] = taken
  await store.upload(new File(['text'], 'a.md'), '', '/home/in')
  expect(call).toHaveBeenCalledWith('kb.docAdd', { kbId: 'k', path: '/in/a.md', relativePath: 'a.md' })
  expect(store.snapshot().actionError).toBeUndefined()
})

test('whoever leaves stops the upload, and hears nothing more of it', async () => {
  const { store, call } = library()
  const leave = store.enter()
  await store.load()
  // Not awaited yet, so that leaving happens while the upload is under way.
  const upload = store.upload(new File(['text'], 'a.md'), '', '/home/in')
  leave()
  await upload
  expect(call).not.toHaveBeenCalledWith('kb.docAdd', expect.anything())
  expect(store.snapshot().actionError).toBeUndefined()
})

test('a refused order says why, and what somebody else has deleted is gone', async () => {
  const { store, answers, onChanged } = library()
  const { 'kb.docs': none } = answers
  answers['kb.docs'] = { docs: [{ id: '1', filename: 'a.md', status: 'ready' }] }
  await store.load()
  answers['kb.docs'] = none
  answers['kb.docDelete'] = new Error('没有这个条目')
  await store.delete('1')
  // Waiting here makes the check independent of whether the fresh list is in by the time delete
  // resolves.
  await vi.waitFor(() => expect(store.snapshot().reply?.docs).toEqual([]))
  expect(store.snapshot().actionError).toBe('没有这个条目')
  store.computerIsBack()
  expect(store.snapshot().actionError).toBeUndefined()
  expect(onChanged).not.toHaveBeenCalled()
  expect(showToast).not.toHaveBeenCalled()
})

test('whoever leaves before an order is refused is told elsewhere', async () => {
  const { store, answers } = library()
  answers['kb.docs'] = { docs: [{ id: '1', filename: 'a.md', status: 'error' }] }
  answers['kb.docRetry'] = new Error('磁盘已满')
  const leave = store.enter()
  await store.load()
  const retrying = store.retry('1')
  leave()
  await retrying
  // The text carries the document's name, since the list that would have shown which one it was
  // has been left.
  expect(showToast).toHaveBeenCalledExactlyOnceWith('a.md: 磁盘已满', expect.any(Number))
})
