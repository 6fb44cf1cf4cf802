/*
 * Checks how a sent list becomes document types, and how paths and file pickers are matched
 * against them.
 */
import { expect, test } from 'vitest'
import {
  allowedDocTypes,
  defaultDocTypes,
  docAcceptList,
  docTypeList,
  hasDocExtension,
} from './documentTypes.ts'

// The fixed order wins over the sent one and "PDF" doesn't count; an empty list stays empty.
test.each([
  [
    ['txt', 'PDF', 'pdf', 7],
    ['pdf', 'txt'],
  ],
  [undefined, defaultDocTypes],
  [[], []],
])('a computer that sends %j takes %j', (list, types) => expect(allowedDocTypes(list)).toEqual(types))

// A dot must follow at least one character.
test.each([
  ['C:\\docs\\Notes.MD', true],
  ['/docs.pdf/notes', false],
  ['/docs/.md', false],
  ['pdf', false],
  ['archive.tar', false],
])('%s is a document: %s', (path, is) => expect(hasDocExtension(path)).toBe(is))

test('the types as a filter and as a text', () => {
  expect(hasDocExtension('a.pptx', ['pdf'])).toBe(false)
  expect([docAcceptList(['pdf', 'docx']), docTypeList(['pdf', 'docx'])]).toEqual(['.pdf,.docx', 'PDF / DOCX'])
})
