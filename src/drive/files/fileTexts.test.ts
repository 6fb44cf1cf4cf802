/*
 * Checks the drive's plain functions without a relay or a screen: sizes, badges, reading of
 * replies, addresses, row notes, file menus and stored copies. Rows mostly pass through the real
 * readers first, so the later checks work on the same shapes as the program. The clock is a fixed
 * number and the store lives in memory, which keeps the results the same on each run.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { formatByteSize } from './byteSize.ts'
import type { DriveActions } from './DriveActions.ts'
import {
  readDriveCache,
  readDriveQuota,
  removeDriveCopies,
  saveDriveQuota,
  writeDriveCache,
} from './driveCopies.ts'
import { signedAddress } from './drivePaths.ts'
import { driveFileActions } from './fileActions.ts'
import { fileKindBadge } from './fileKindBadge.ts'
import { readDriveFile, readDriveReply } from './records.ts'
import { fileNote, folderNote, trashFileNote } from './rowNotes.ts'

// 1023 and 1024 lie on either side of the step from bytes to KB; gigabytes show two decimals where
// KB and MB show one.
test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1024 ** 2, '1.0 MB'],
  [1024 ** 3, '1.00 GB'],
])('%i bytes are %s', (bytes, text) => expect(formatByteSize(bytes)).toBe(text))

test.each([
  ['a.b.JPEG', 'image', 'JPEG'],
  ['Plan.docx', 'doc', 'DOC'],
  ['notes.markdown', 'file', 'MARK'],
  ['README', 'file', ''],
  ['constructor', 'file', ''],
])('%s is of the kind %s', (name, kind, label) => expect(fileKindBadge(name)).toMatchObject({ kind, label }))

test('a broken row is left out, and names don’t turn their letters around', () => {
  // The first row is no record and the second has no name, so both are dropped. The third is
  // mended instead: the number 7 becomes '7', the unreadable size 0, and 'yes' isn't `true`. Its
  // name holds a right-to-left override, which would show it as 'billexe.pdf'; the reader takes
  // the mark out.
  const rows = [
    null,
    { id: 'f0' },
    { id: 7, name: 'bill\u202efdp.exe', size: 'x', image: 'yes', folder: null },
  ]
  // Only a real `true` counts for `hasMore`, so 1 reads as false, and `folders` that isn't a list
  // must not make the reading fail.
  const { files, hasMore } = readDriveReply({ files: rows, folders: 'none', hasMore: 1 })
  expect(files).toEqual([{ id: '7', name: 'billfdp.exe', size: 0, image: false }])
  expect(hasMore).toBe(false)
})

test('only the relay itself hands out files without encryption', () => {
  const base = 'http://192.168.1.20:6868'
  expect(signedAddress('https://files.example.org/a', base)).toBe('https://files.example.org/a')
  // A base that already ends in a slash must not lead to two slashes in the comparison.
  expect(signedAddress(`${base}/a`, `${base}/`)).toBe(`${base}/a`)
  // The first address begins with the same text as the base but has another port, 68680; only the
  // slash added after the base tells them apart.
  for (const url of [`${base}0/a`, 'http://files.example.org/a', 'javascript:alert(1)', undefined])
    expect(signedAddress(url, base)).toBeUndefined()
})

test('rows tell who brought a file, and how long the trash keeps one', () => {
  const now = Date.UTC(2026, 5, 1)
  // `purgeAt` is already 5 ms past, yet the note below still says one day is left, not zero or
  // less.
  const file = readDriveFile({ id: 'f', name: 'a.md', size: 2048, addedBy: 'bob', purgeAt: now - 5 })!
  expect(trashFileNote(file, now)).toBe('剩 1 天 · 2.0 KB')
  const nameOf = (account: string) => (account === 'bob' ? '王伟' : account)
  expect(fileNote(file, nameOf)).toBe('王伟 · 2.0 KB')
  expect(fileNote({ ...file, origin: 'share' }, nameOf)).toBe('王伟 分享 · 2.0 KB')
  expect(folderNote({ id: 'd', name: 'trip', addedBy: 'bob' }, nameOf)).toBe('王伟 创建')
  // Without a function for names, as here, the note leaves out who added the file, though
  // `addedBy` is set.
  expect(fileNote(file, undefined)).toBe('2.0 KB')
  expect(folderNote({ id: 'd', name: 'trip', items: 3 }, undefined)).toBe('3 项')
})

const strangers = readDriveFile({ id: 'f', name: 'a.md', size: 1, addedBy: 'Lin' })!
/**
 * 'Ann' differs in case from the `me` used below, 'ann', so the row for an own file in a group
 * passes only if accounts match regardless of case.
 */
const mine = { ...strangers, addedBy: 'Ann' }

test.each([
  ['my own drive', {}, mine, '下载 分享到群文件 移动到… 重命名 删除'],
  ['the trash', { tab: 'trash' as const }, mine, '恢复 彻底删除'],
  ['somebody else’s in a group', { conv: 'g' }, strangers, '下载 转存到我的云盘'],
  ['mine in a group', { conv: 'g' }, mine, '下载 转存到我的云盘 重命名 移动到… 删除'],
  [
    'shared in',
    { conv: 'g', manage: true },
    { ...strangers, origin: 'share' as const },
    '下载 转存到我的云盘 重命名 取消分享',
  ],
])('what can be done with a file: %s', (_, place, file, expected) => {
  const parts = { conv: undefined, manage: false, me: 'ann', tab: 'files' as const, desk: { open() {} } }
  // `place` is spread last over the defaults, which stand for the own drive. The empty `actions`
  // will do because only labels are read and no `run` is called.
  const choices = driveFileActions(file, { ...parts, ...place, actions: {} as DriveActions })
  expect(choices.map(({ label }) => label).join(' ')).toBe(expected)
})

test('what is kept of a drive is read by its own account only, until it is forgotten', () => {
  // The key 'other' belongs to no drive and must outlast the removal at the end.
  const store = memoryKeyValue({ other: '1' })
  const reply = readDriveReply({
    files: [{ id: 'f', name: 'a.md', size: 1, addedBy: 'lin', origin: 'share' }],
    quota: { used: 1, limit: 9, byKind: { image: 1 } },
    trashCount: 2,
  })
  writeDriveCache(store, 'ann', undefined, reply)
  writeDriveCache(store, 'ann', 'g1', reply)
  saveDriveQuota(store, 'ann', { used: 1, limit: 9 })
  expect(readDriveCache(store, 'ann')).toMatchObject({
    files: reply.files,
    quota: reply.quota,
    trashCount: 2,
  })
  // The group's page was written for 'ann', and the account is part of the key, so 'bob' finds
  // nothing under the same group.
  expect(readDriveCache(store, 'bob', 'g1')).toBeUndefined()
  expect(readDriveQuota(store, 'ann')).toEqual({ used: 1, limit: 9 })
  expect(readDriveQuota(store, 'bob')).toBeUndefined()
  // Three entries go here: the root page, the page of 'g1' and the quota.
  removeDriveCopies(store, 'ann')
  expect(store.keys()).toEqual(['other'])
})
