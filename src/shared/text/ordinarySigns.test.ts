/*
 * Checks that turning a text into one line takes off marks of Markdown but keeps signs that people
 * meant.
 */
import { expect, test } from 'vitest'
import { markdownPreview } from '../im/markdownPreview.ts'
import { everydayTexts, markedTexts } from './gallery/everydayTexts.ts'
import { plainTextSummary } from './plainTextSummary.ts'
import { oneLine } from './whitespace.ts'

test.each([plainTextSummary, markdownPreview])('one line of a text says what people wrote: %o', (lineOf) => {
  for (const text of everydayTexts) expect(lineOf(text)).toBe(oneLine(text))
  for (const [written, read] of markedTexts) expect(lineOf(written).replaceAll('$$', '')).toBe(oneLine(read))
  // The backslash before "$" goes, but the one within code stays.
  expect(lineOf('\\$5，`a_b*c\\*`')).toBe('$5，a_b*c\\*')
  // Numbers that count up from 1 are list marks and go.
  expect(lineOf('1. **60*40**\n2. snake_case\n3. 2 * 3')).toBe('60*40 snake_case 2 * 3')
})
