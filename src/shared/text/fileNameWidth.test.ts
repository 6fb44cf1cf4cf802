/*
 * Pins down the estimated width of single characters and, built on it, where a file name that is
 * too wide gets cut.
 */
import { expect, test } from 'vitest'
import { charDisplayWidth, ellipsizeFileName } from './fileNameWidth.ts'

test.each([
  ['文', 2],
  ['😀', 2],
  ['\u3000', 2],
  ['I', 0.6],
  [' ', 0.6],
  ['M', 1.25],
  ['7', 1.25],
  ['m', 1],
])('%j is %d wide', (char, width) => expect(charDisplayWidth(char)).toBe(width))

// With a budget of 40, two are kept for "…" and 7.2 go to "wxyz.pdf", so 30 of the "m" fit; if
// none fits, the name stays whole.
test.each([
  ['m'.repeat(40), 40, 'm'.repeat(40)],
  ['i'.repeat(20), 12, 'i'.repeat(20)],
  [`${'m'.repeat(50)}wxyz.pdf`, 40, `${'m'.repeat(30)}…wxyz.pdf`],
  ['m'.repeat(41), 40, `${'m'.repeat(32)}…mmmmmm`],
  ['合同终稿 第二版最后修改.docx', 20, '合同…最后修改.docx'],
  ['mmmmmm nnnnnnnnnnnn', 15, 'mmmmmm…nnnnnn'],
  ['文文文文.abcdefgh', 8, '文文文文.abcdefgh'],
])('%j within %d', (name, budget, shown) => expect(ellipsizeFileName(name, budget)).toBe(shown))
