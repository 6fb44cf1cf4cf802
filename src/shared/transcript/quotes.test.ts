/*
 * Checks that quotes survive formatting and parsing, and that the header of a queued batch is
 * matched to the letter.
 */
import { expect, test } from 'vitest'
import { parseQueuedBatch } from './queuedBatch.ts'
import { formatQuotedText, locationQuoteText, parseQuotedText, quoteSnippet } from './quotes.ts'

// The first separator line ends the quote, so a second quote stays in the body for another pass.
test.each([
  ['[引用] 我:早\n---\n好', { quote: { role: 'user', text: '早' }, body: '好' }],
  ['[引用] 你:a\nb\n---', { quote: { role: 'assistant', text: 'a\nb' }, body: '' }],
  [
    '[引用] 我:a\n---\n[引用] 你:b\n---\nc\n---\nd',
    { quote: { role: 'user', text: 'a' }, body: '[引用] 你:b\n---\nc\n---\nd' },
  ],
] as const)('%j', (text, { quote, body }) => {
  expect(parseQuotedText(text)).toEqual({ quote, body })
  expect(formatQuotedText(quote, body)).toBe(text)
})

test.each(['[引用] 他:a\n---\nb', '[引用] 我:a', '[引用] 我a\n---\n', ' [引用] 我:a\n---\nb', ''])(
  '%j holds no quote',
  (text) => expect(parseQuotedText(text)).toEqual({ body: text }),
)

test('a quoted text is cut after 200 units', () => {
  // On one line this is 199 letters, a space and 'b', 201 units in all; the cut after 200 keeps
  // the space before the ellipsis.
  expect(quoteSnippet(` ${'a'.repeat(199)} \n b`)).toBe(`${'a'.repeat(199)} …`)
  expect(quoteSnippet('a'.repeat(200))).toBe('a'.repeat(200))
})

test('a quote with locations keeps its lines but for the separator', () =>
  expect(locationQuoteText(' a\n---\n --- \nb\n')).toBe('a\n———\n --- \nb'))

const header = (count: number) =>
  `[上一轮运行期间共排队了 ${count} 条消息 —— 按顺序逐条处理,一条都不要漏,全部处理完再统一收尾。]\n\n`

// A blank line splits only before a number and a dot. The count is taken from the header, even
// when it says 3 and two items follow, and one empty item rejects the whole batch.
test.each([
  [`${header(2)}1. a\n\nstill a\n\n2. b`, { count: 2, items: ['a\n\nstill a', 'b'] }],
  [`${header(3)}1. a\n\n2. b`, { count: 3, items: ['a', 'b'] }],
  [`${header(2)}1. a\n\n2. `, undefined],
  [header(1), undefined],
  [header(1).trimEnd(), undefined],
  [`${header(1)}1. a`.replace(',', '，'), undefined],
])('the queued messages of %j', (text, batch) => expect(parseQueuedBatch(text)).toEqual(batch))
