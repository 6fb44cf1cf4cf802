/*
 * Checks the index of downloaded files against a store in memory: separate places, separate
 * accounts, and which stored entries are ignored.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import {
  imFilesSummary,
  newDownloadedFolder,
  putImFilesEntry,
  readImFilesIndex,
  removeImFilesEntry,
} from './downloadedFiles.ts'

test('two files of one name have two places, and each account its own', () => {
  const store = memoryKeyValue()
  const file = (at: number) => ({ name: '合同.pdf', size: 5, at, path: `${newDownloadedFolder()}/合同.pdf` })
  putImFilesEntry('ann', 'a', file(2), store)
  const index = putImFilesEntry('ann', 'b', file(1), store)
  expect(index.a?.path).not.toBe(index.b?.path)
  expect(imFilesSummary(index)).toEqual({ count: 2, bytes: 10, oldestAt: 1 })
  // `toBe` asks for the very same object: while the stored text is unchanged, it isn't parsed
  // again.
  expect(readImFilesIndex('ann', store)).toBe(readImFilesIndex('ann', store))
  expect(readImFilesIndex('bob', store)).toEqual({})
  removeImFilesEntry('ann', 'a', store)
  removeImFilesEntry('ann', 'b', store)
  // Removing the last entry removes the key itself instead of storing an empty index.
  expect(store.keys()).toEqual([])
})

test('an entry that names no place of its own counts as not downloaded', () => {
  // A path needs `im-files/`, one folder and one name: `old` has none, `out` has further slashes,
  // and `top` has no folder.
  const entries = {
    old: { name: 'a.pdf', size: 1, at: 1 },
    out: { name: 'a.pdf', size: 1, at: 1, path: 'im-files/x/../../a.pdf' },
    top: { name: 'a.pdf', size: 1, at: 1, path: 'a.pdf' },
    broken: null,
  }
  const store = memoryKeyValue({ 'tovra.im.files.ann': JSON.stringify(entries) })
  expect(readImFilesIndex('ann', store)).toEqual({})
})
