/*
 * Builds prompts with callQuestionPrompt and reads them back with the shared parser, so the tests
 * compare questions and snippets rather than the wording around them. The last cases cut results
 * for speaking.
 */
import { expect, test } from 'vitest'
import { parseCallTaskPrompt } from '#shared/calls/taskPrompts.ts'
import { callQuestionPrompt, clipCallResult } from './callQuestion.ts'

/**
 * Speakers alternate, starting with the user. The pending words must not turn up in a prompt.
 */
const transcript = (...texts: string[]) => ({
  turns: texts.map((text, at) => ({ who: at % 2 ? ('peer' as const) : ('user' as const), text, at })),
  pending: '还没说完',
})

test('a request brings along what was said before', () => {
  // The blank turn is skipped, and the third, of 601 characters, loses its last one.
  const prompt = callQuestionPrompt('查天气', transcript('早', ' ', `早${'啊'.repeat(600)}`), {
    task: 2,
    about: 1,
  })
  expect(parseCallTaskPrompt(prompt)).toEqual({
    question: '查天气',
    header: { task: 2, about: 1 },
    snippets: [
      { role: 'user', text: '早' },
      { role: 'user', text: `早${'啊'.repeat(599)}`, truncated: true },
    ],
  })
})

test('the latest ten turns, until one is too much', () => {
  const snippetsOf = (...texts: string[]) =>
    parseCallTaskPrompt(callQuestionPrompt('查', transcript(...texts)))!.snippets.map(
      ({ text }) => text.length,
    )
  expect(snippetsOf(...Array.from({ length: 12 }, () => '好'))).toHaveLength(10)
  // A long turn takes about 620 characters as JSON. Three fit into 2400, a fourth doesn't, and the
  // short one before it is then left out too.
  expect(snippetsOf('好', ...Array.from({ length: 4 }, () => '长'.repeat(590)))).toEqual([590, 590, 590])
})

test('the first request of all is sent as it was said', () =>
  expect(callQuestionPrompt('查天气', transcript())).toBe('查天气'))

test.each([
  [' \n', '我这次没拿到结果，还不能确认。'],
  [` ${'😀'.repeat(900)} `, '😀'.repeat(900)],
  ['😀'.repeat(901), `${'😀'.repeat(900)}……(以下略)`],
])('a result for the ear', (text, heard) => expect(clipCallResult(text)).toBe(heard))
