/*
 * Checks the rules for a session's folders, the upgrade of older workspaces and the reading of
 * whole replies. One valid workspace is the base, and the tables spread a single fault over it, so
 * that a refusal can be put down to that fault.
 */
import { expect, test } from 'vitest'
import {
  isProjectWorkspace,
  parseProjectWorkspaceReply,
  upgradeProjectWorkspace,
} from './projectWorkspace.ts'

/**
 * Has the exact shape that an upgrade yields, so it also serves as the expected result below.
 */
const workspace = { version: 2, id: 'session:s', revision: 0, folders: [{ id: 'a', path: '/a' }] }
/**
 * Makes distinct ids and paths, so a list of 21 can fail by its length alone and not by a repeated
 * folder.
 */
const folders = (count: number) => Array.from({ length: count }, (_, n) => ({ id: `${n}`, path: `/${n}` }))

test.each([
  ['a default folder', { defaultFolderId: 'a' }],
  ['no folder', { folders: [] }],
  ['too many folders', { folders: folders(21) }],
  ['one folder twice', { folders: [...workspace.folders, ...workspace.folders] }],
  ['a line feed in a path', { folders: [{ id: 'a', path: '/a\nb' }] }],
  ['a blank path', { folders: [{ id: 'a', path: ' ' }] }],
  ['a broken revision', { revision: 1.5 }],
  ['an empty storage generation', { storageGeneration: '' }],
])('%s is invalid', (_, fault) => expect(isProjectWorkspace({ ...workspace, ...fault })).toBe(false))

test('the first version is brought up to date', () => {
  // Carries the two things that the upgrade must drop: `defaultFolderId` and the folder's `name`.
  const old = {
    ...workspace,
    version: 1,
    defaultFolderId: 'a',
    folders: [{ id: 'a', path: '/a', name: 'A' }],
  }
  expect(upgradeProjectWorkspace(old)).toEqual(workspace)
  expect(isProjectWorkspace({ ...workspace, folders: folders(20) })).toBe(true)
  expect(() => upgradeProjectWorkspace({ ...workspace, version: 3 })).toThrow(
    expect.objectContaining({ code: 'PROJECT_WORKSPACE_INVALID' }),
  )
})

test.each([
  ['a reply for another session', { sessionId: 'other' }],
  ['a blank working directory', { cwd: ' ' }],
  ['news of an unknown folder', { availability: [{ id: 'b', available: true }] }],
  ['a negative revision', { sessionRevision: -1 }],
])('%s is refused', (_, fault) => {
  // The field `more` is unknown to the reader, and the first expectation shows that it survives.
  const reply = {
    sessionId: 's',
    workspace,
    cwd: '/a',
    availability: [{ id: 'a', available: false }],
    more: 1,
  }
  expect(parseProjectWorkspaceReply(reply, 's')).toEqual(reply)
  expect(() => parseProjectWorkspaceReply({ ...reply, ...fault }, 's')).toThrow(
    'Invalid project workspace reply',
  )
})
