/*
 * Sends one deceiving name through several readers of names and expects each to return it without
 * the mark.
 */
import { expect, test } from 'vitest'
import { safeFileName } from '../files/paths.ts'
import { readConversation } from '../im/conversations.ts'
import { parseFileBody } from '../im/fileBodies.ts'
import { givenName } from './directionMarks.ts'
import { ellipsizeFileName } from './fileNameWidth.ts'

/**
 * U+202E draws what follows from right to left, so this program would seem to end in "exe.pdf".
 */
const deceiving = '工资表\u202efdp.exe'

// The second row also needs a name of nothing but marks to count as missing; otherwise it returns
// an empty text and fails.
test.each([
  ['of somebody', givenName],
  ['of marks alone', (name: string) => (givenName('\u202e\u2066') === undefined ? givenName(name) : '')],
  ['of a file that was sent', (name: string) => parseFileBody(JSON.stringify({ fileId: 'a', name }))?.name],
  ['of a file that is drawn', (name: string) => ellipsizeFileName(name)],
  ['of a file that is saved', safeFileName],
  ['of a chat', (title: string) => readConversation({ id: 'a', kind: 'group', title })?.title],
])('no name is turned around: one %s', (_, read) => expect(read(deceiving)).toBe('工资表fdp.exe'))
