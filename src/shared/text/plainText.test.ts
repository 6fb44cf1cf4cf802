/*
 * Checks three text helpers by their exact output: Markdown flattened to one capped line, the
 * footer that marks the work of an AI, and the short form of the chat notice.
 */
import { expect, test } from 'vitest'
import { appendAiGeneratedFooter, shortAiChatNotice } from './aiLabels.ts'
import { plainTextSummary } from './plainTextSummary.ts'

// Eighty characters pass whole and the 81st brings the ellipsis. In the last row the cut falls
// right after the space, which goes too, so 79 characters remain.
test.each([
  ['# 标题\n\n- **重点**\n\n| a | b |\n|---|:---:|\n| c | d |', '标题 重点 a b c d'],
  ['```js\nlet a_b = 1\n```\n***\n> > 1. 引 `x` ~~y~~', 'let a_b = 1 引 x y'],
  ['![图](a_(1).png) [链接](http://a) [无]', '图 链接 [无]'],
  ['[![图](a)](b)', '图'],
  ['__a\nb__ *c* _d_ a*b*c snake_case_name 2 * 3 * 4', 'a b c d a*b*c snake_case_name 2 * 3 * 4'],
  ['** a** b **c **', '** a** b **c **'],
  [undefined, ''],
  ['文'.repeat(80), '文'.repeat(80)],
  ['文'.repeat(81), `${'文'.repeat(80)}…`],
  [`${'文'.repeat(79)} 字字`, `${'文'.repeat(79)}…`],
])('%j in one line', (text, line) => expect(plainTextSummary(text)).toBe(line))

// The footer takes over the line ends of its text, and one that is there already, even in ASCII
// brackets, isn't added again.
test.each([
  ['a\r\nb  ', 'a\r\nb\r\n\r\n（本内容由 AI 生成）'],
  ['a', 'a\n\n（本内容由 AI 生成）'],
  ['a (本内容由 AI 生成)\n', 'a (本内容由 AI 生成)'],
  ['   ', '   '],
])('%j is marked as the work of an AI', (text, marked) => expect(appendAiGeneratedFooter(text)).toBe(marked))

test('the notice above the composer has a short English form', () => {
  expect(shortAiChatNotice("You're chatting with AI — replies are AI-generated")).toBe(
    "You're chatting with AI",
  )
  expect(shortAiChatNotice('内容由 AI 生成')).toBe('内容由 AI 生成')
})
