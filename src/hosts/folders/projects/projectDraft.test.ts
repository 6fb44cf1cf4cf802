/*
 * Checks the pure functions behind the folder draft: applying a typed path, taking a draft from a
 * state, telling whether it is out of date, and building the save request. No computer or
 * component is involved, so a state is just a literal with a phase or a snapshot.
 */
import { expect, test } from 'vitest'
import type { ProjectWorkspaceReply } from '#shared/hosts/projectWorkspace.ts'
import { applyFolderPath, draftOf, isStale, projectFoldersMax, saveRequest } from './projectDraft.ts'

const two = [
  { id: 'a', path: '/projects/shop' },
  { id: 'b', path: '/projects/site' },
]
/**
 * Exactly at the limit, with ids equal to their index: '0' has the path '/0'.
 */
const full = Array.from({ length: projectFoldersMax }, (_, at) => ({ id: `${at}`, path: `/${at}` }))

// Each row gives the folders, the typed text, the id of a relocated folder if there is one, and
// the paths or the error expected.
test.each([
  ['a new folder', two, ' /projects/new ', undefined, '/projects/shop /projects/site /projects/new'],
  [
    'one that differs in capitals only',
    two,
    '/projects/SHOP',
    undefined,
    '/projects/shop /projects/site /projects/SHOP',
  ],
  ['one that is there already', two, '/projects/shop', undefined, '目录已添加'],
  ['nothing', two, '  ', undefined, '请输入有效目录路径'],
  ['two lines', two, '/a\n/b', undefined, '请输入有效目录路径'],
  ['one too many', full, '/new', undefined, '最多添加20个文件夹'],
  ['a new place for a folder', two, '/old/shop', 'a', '/old/shop /projects/site'],
  ['the same place for it', two, '/projects/shop', 'a', '/projects/shop /projects/site'],
  [
    'a new place among twenty',
    full.slice(0, 20),
    '/new',
    '0',
    `/new ${full
      .slice(1)
      .map(({ path }) => path)
      .join(' ')}`,
  ],
] as const)('adding %s', (_, folders, path, relocated, outcome) => {
  // A relocated folder keeps the count, so row '0' among twenty passes where '/new' added to a
  // full list is refused.
  const { folders: applied, error } = applyFolderPath(folders, path, relocated, () => 'new')
  expect(error ?? applied?.map((folder) => folder.path).join(' ')).toBe(outcome)
})

const snapshot = (revision: number, storageGeneration = 'g1'): ProjectWorkspaceReply => ({
  sessionId: 's',
  cwd: '/projects',
  storageGeneration,
  workspace: { version: 2, id: 'w', revision, folders: two },
})

test('a draft knows what it was taken from, and is out of date when that has changed', () => {
  const draft = draftOf({ phase: 'saved', snapshot: snapshot(3) }, true, '/cwd')!
  expect(isStale(draft, { snapshot: snapshot(3) })).toBe(false)
  expect(isStale(draft, { snapshot: snapshot(4) })).toBe(true)
  // The revision is still 3, but another storage generation is enough.
  expect(isStale(draft, { snapshot: snapshot(3, 'g2') })).toBe(true)
  // Without a working folder the request has no create key at all.
  const { create, ...save } = saveRequest('s', 'r1', draft, undefined)
  expect([create, save.expectedRevision, save.expectedGeneration]).toEqual([undefined, 3, 'g1'])
})

test('a session without folders begins with its working folder, if it may have some', () => {
  const first = draftOf({ phase: 'missing' }, true, '/cwd')!
  // Revision 0 stands for nothing stored yet.
  expect(saveRequest('s', 'r1', first, '/cwd')).toMatchObject({
    expectedRevision: 0,
    folders: [{ path: '/cwd' }],
    create: { cwd: '/cwd' },
  })
  expect(draftOf({ phase: 'missing' }, false, '/cwd')).toBeUndefined()
  expect(draftOf({ phase: 'loading' }, true, '/cwd')).toBeUndefined()
})
