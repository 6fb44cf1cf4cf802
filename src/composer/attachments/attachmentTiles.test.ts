/*
 * Pins how a file name becomes a label and a colour, and how lengths and upload progress become
 * text.
 */
import { expect, test } from 'vitest'
import { attachmentDurationText, fileExtLabel, fileTypeColor, uploadText } from './attachmentTiles.ts'

// Names are trimmed before matching, and only the last extension counts: 'a.tar.gz' gives GZ. A
// label without a colour of its own gives undefined.
test.each([
  ['报价.PDF ', 'PDF', '#e08585'],
  ['a.numbers', 'FILE', undefined],
  ['a.tar.gz', 'GZ', '#8fb6e0'],
  ['README', 'FILE', undefined],
  ['a.psd', 'PSD', undefined],
])('%s is a %s', (name, label, color) => {
  expect(fileExtLabel(name)).toBe(label)
  expect(fileTypeColor(label)).toBe(color)
})

test('lengths and percentages are rounded, and nothing is said of none', () => {
  expect([undefined, 0, 59_400, 59_600].map(attachmentDurationText)).toEqual(['', '', '0:59', '1:00'])
  const item = { key: 'a', kind: 'file' } as const
  expect([uploadText(item), uploadText({ ...item, pct: 37.6 })]).toEqual(['上传中…', '38%'])
})
