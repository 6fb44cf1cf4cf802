/*
 * Checks the size limits at their exact edges, the separate rule for web pages, and the match
 * between first bytes and kind.
 */
import { expect, test } from 'vitest'
import { canPreviewHostFile, filePreviewDecision, fileSignatureMatches } from './filePreview.ts'

const MiB = 1024 * 1024

// Limits are inclusive: 5 MiB of a workbook is whole, one byte more is cut, and past 15 MiB it is
// refused. A PDF is never cut, since both its limits are 60 MiB.
test.each([
  ['a.XLSX', 5 * MiB, 'sheet'],
  ['a.xlsx', 5 * MiB + 1, 'sheet, in part'],
  ['a.xlsx', 15 * MiB + 1, 'too-big'],
  ['a.txt', 2 * MiB, 'text'],
  ['a.txt', 20 * MiB, 'text, in part'],
  ['a.txt', 20 * MiB + 1, 'too-big'],
  ['a.pdf', 60 * MiB, 'pdf'],
  ['a.pdf', 60 * MiB + 1, 'too-big'],
  ['a.markdown', 1, 'unsupported'],
  ['a.doc', 1, 'unsupported'],
])('%s of %i bytes: %s', (name, size, result) => {
  const decision = filePreviewDecision(name, size)
  const told =
    decision.action === 'render' ? decision.kind + (decision.truncate ? ', in part' : '') : decision.why
  expect(told).toBe(result)
  // For names other than web pages, both functions must agree.
  expect(canPreviewHostFile(name, size)).toBe(decision.action === 'render')
})

test('a workbook may be larger where it is read page by page', () => {
  expect(filePreviewDecision('a.xlsx', 100 * MiB, true)).toMatchObject({ action: 'render', truncate: true })
  expect(filePreviewDecision('a.xlsx', 100 * MiB + 1, true)).toMatchObject({ why: 'too-big' })
  // The larger limit is for .xlsx alone; .xls stays at 15 MiB.
  expect(filePreviewDecision('a.xls', 16 * MiB, true)).toMatchObject({ why: 'too-big' })
})

// NaN fails both comparisons, so a web page of unknown size is refused.
test.each([
  ['a.HTM', 8 * MiB, true],
  ['a.html', 8 * MiB + 1, false],
  ['a.html', Number.NaN, false],
])('the web page %s of %i bytes: %s', (name, size, can) => expect(canPreviewHostFile(name, size)).toBe(can))

// A head shorter than the signature doesn't fit; a kind without a signature, such as csv, takes
// anything.
test.each([
  ['word', [0x50, 0x4b, 3, 4], true],
  ['word', [0x50], false],
  ['pdf', [...'%PDF-1.7'].map((char) => char.charCodeAt(0)), true],
  ['pdf', [...'\r\n%PDF-1.7'].map((char) => char.charCodeAt(0)), true],
  ['pdf', [0x50, 0x4b], false],
  ['sheet', [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1], true],
  ['sheet', [0x09, 0x04], true],
  ['sheet', [0x09, 0x01], false],
  ['csv', [], true],
] as const)('a %s beginning with %j: %s', (kind, head, fits) =>
  expect(fileSignatureMatches(kind, Uint8Array.from(head))).toBe(fits),
)
