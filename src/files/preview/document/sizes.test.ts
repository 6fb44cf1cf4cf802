/*
 * Checks the pure calculations behind the preview: canvas scale, scroll position after a zoom,
 * column widths and the cutting of long texts. None of them needs a DOM, so plain numbers and
 * strings go in and results are compared directly.
 */
import { expect, test } from 'vitest'
import { isHighSurrogate } from '#shared/text/graphemes.ts'
import { textPieces } from '#shared/text/textPieces.ts'
import { pdfCanvasSize } from '../pdf/pdfCanvasSize.ts'
import { scrollAfterZoom } from './previewZoom.ts'
import { tableColumns } from './tableColumns.ts'
import { textBlocks } from './textBlocks.ts'

// Zoom times density is what is asked for; the expected scale is what remains after the limits.
// The second case asks for 12 and gets 2.
test.each([
  ['the pixels of the phone', [100, 100, 1, 3], 3],
  ['as many as there is memory for', [1000, 1000, 4, 3], 2],
  ['no side that is too long', [100, 100_000, 1, 1], 0.081_92],
  ['a zoom within its limits', [100, 100, 9, 1], 4],
] as const)('a page is drawn with %s', (_, [width, height, zoom, density], scale) =>
  expect(pdfCanvasSize(width, height, zoom, density).scale).toBeCloseTo(scale, 4),
)

test('what is under the fingers stays there', () => {
  // At 100 in the viewport stands what is 284 from the beginning of the content.
  expect(scrollAfterZoom({ scroll: 200, focus: 100, start: 16 }, 2, 16)).toBe(484)
  // The content was centred at 50 and now begins at 0: the focus is 50 into it, 100 after
  // doubling, and so still at 100 without scrolling.
  expect(scrollAfterZoom({ scroll: 0, focus: 100, start: 50 }, 2, 0)).toBe(0)
})

// The head row and the uncalculated sum don't count; a single "x" is enough to make the last
// column text.
test('columns of numbers are known by what stands below their heads', () => {
  const rows = [
    ['Day', 'Sum', 'Note'],
    ['Mon', '1,234.50', '7'],
    ['', '-3%', 'x'],
    ['Tue', '12.5万', ''],
    ['', '=SUM(B2:B4)', ''],
  ]
  expect(tableColumns(rows).map(({ isNumeric }) => isNumeric)).toEqual([false, true, false])
})

// The first row has one filled cell of two, which makes it a title with a capped width.
test('the title of a table leaves the figures in sight', () => {
  const rows = [
    ['2026 年 7 月份华东大区各门店销售情况统计表', ''],
    ['7/1', '¥15,000.00'],
  ]
  const letters = tableColumns(rows).map(({ letters }) => letters)
  expect(letters[0]).toBeLessThan(20)
  expect(letters[1]).toBeGreaterThan(8)
})

test('a text is cut between lines and stays whole', () => {
  const lines = Array.from({ length: 3000 }, (_, index) => `line ${index}`).join('\n')
  const blocks = textBlocks(lines)
  expect(blocks.length).toBeGreaterThan(2)
  expect(blocks.join('\n')).toBe(lines)
  const endless = `${lines}x${'字🙂'.repeat(20_000)}`
  const cut = textBlocks(endless)
  // The line break at a cut belongs to neither block, so breaks are taken out of both sides.
  expect(cut.join('').replaceAll('\n', '')).toBe(endless.replaceAll('\n', ''))
  const pieces = cut.flatMap(textPieces)
  expect(pieces.join('')).toBe(cut.join(''))
  expect(pieces.every((piece) => piece.length <= 1000)).toBe(true)
  // No part may end in the first half of a surrogate pair, which would split an emoji.
  for (const parts of [cut, pieces])
    expect(parts.filter((part) => isHighSurrogate(part, part.length - 1))).toEqual([])
})
