/*
 * Checks where each size format changes its unit and how it rounds there.
 */
import { expect, test } from 'vitest'
import { attachmentSizeText, formatBytes, formatMediaBytes, formatSizeCeil } from './sizes.ts'

test.each([
  [0, '0 B', ''],
  [1023, '1023 B', '1023 B'],
  [1536, '2 KB', '2 KB'],
  [1_572_864, '1.5 MB', '1.5 MB'],
  [1_342_177_280, '1.25 GB', '1.3 GB'],
])('%d bytes', (bytes, text, underAttachment) => {
  expect(formatBytes(bytes)).toBe(text)
  expect(attachmentSizeText(bytes)).toBe(underAttachment)
})

// The units end at TB, so 2 ** 51 bytes are told as 2048 TB.
test.each([
  [0, '0 B'],
  [512, '512 B'],
  [1_572_864, '1.5 MB'],
  [3 * 1024 ** 3, '3 GB'],
  [2 ** 51, '2048 TB'],
])('%d bytes as a limit', (bytes, text) => expect(formatMediaBytes(bytes)).toBe(text))

// Kilobytes round up here: one byte over 1024 already makes 2 KB, while an unknown size stays
// empty.
test.each([
  [undefined, ''],
  [0, '0 B'],
  [1024, '1 KB'],
  [1025, '2 KB'],
  [1_572_864, '1.5 MB'],
  [2_097_152, '2 MB'],
])('%s bytes in a workbench', (bytes, text) => expect(formatSizeCeil(bytes)).toBe(text))
