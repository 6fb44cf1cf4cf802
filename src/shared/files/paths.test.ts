/*
 * Checks the helpers that judge relative paths, pick names to show, and make names fit for saving.
 */
import { expect, test } from 'vitest'
import { fileEntryName, lastFolderName, normalizeRelativePath, safeFileName } from './paths.ts'

// Only whole parts "." and ".." are refused, so "..a" passes; a leading slash fails because it
// leaves an empty first part.
test.each([
  ['a\\b/c.txt', 'a/b/c.txt'],
  ['资料/..a', '资料/..a'],
  [`${'a'.repeat(4096)}`, 'a'.repeat(4096)],
  [`${'a'.repeat(4097)}`, undefined],
  ['/a', undefined],
  ['\\a', undefined],
  ['C:\\a', undefined],
  ['c:a', undefined],
  ['a/../b', undefined],
  ['./a', undefined],
  ['a//b', undefined],
  ['a/ /b', undefined],
  ['a/', undefined],
  ['a\nb', undefined],
  ['a\u007fb', undefined],
  ['', undefined],
  [7, undefined],
])('%j leads to %s', (path, normalized) => expect(normalizeRelativePath(path)).toBe(normalized))

test('a file of a folder shows the end of its path, when that can be trusted', () => {
  expect(fileEntryName({ relativePath: 'a\\b.md', filename: 'x.md' })).toBe('b.md')
  expect(fileEntryName({ relativePath: '../b.md', filename: 'x.md' })).toBe('x.md')
  expect(fileEntryName({ filename: 'x.md' })).toBe('x.md')
})

// Trailing separators are skipped, and a bare drive such as "C:" is no folder.
test.each([
  ['/home/me/项目/', '项目'],
  ['C:\\Users\\me ', 'me'],
  ['C:\\', undefined],
  ['/', undefined],
  ['', undefined],
  [undefined, undefined],
])('the last folder of %j is %s', (path, name) => expect(lastFolderName(path)).toBe(name))

// Each "长" takes 3 bytes: 65 of them and ".pdf" make 199, while 66 would make 202, over the limit
// of 200.
test.each([
  ['a/b\\../..报告.pdf', '报告.pdf'],
  ['a/b/', 'download.bin'],
  ['. ..', 'download.bin'],
  ['../..', 'download.bin'],
  [' a\u0000b\n.txt ', 'ab.txt'],
  ['a\ud83d.png', 'a.png'],
  [`${'长'.repeat(100)}.pdf`, `${'长'.repeat(65)}.pdf`],
])('%j is kept as %s', (path, name) => expect(safeFileName(path)).toBe(name))
