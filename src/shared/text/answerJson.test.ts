/*
 * Checks that an answer is unwrapped only if it is a string, the object's sole key and ends with
 * the marker; any other text comes back unchanged, even its blanks.
 */
import { expect, test } from 'vitest'
import { unwrapAnswerJson } from './answerJson.ts'

const wrapped = (answer: unknown, more: object = {}) => JSON.stringify({ answer, ...more })

test.each([
  [` ${wrapped('好的\n<CPA_DONE>\n')}\n`, '好的'],
  [wrapped('<CPA_DONE>'), ''],
])('%j is an answer', (text, answer) => expect(unwrapAnswerJson(text)).toBe(answer))

test.each([
  wrapped('好的'),
  wrapped('a<CPA_DONE>', { more: 1 }),
  wrapped(['a<CPA_DONE>']),
  `{ "answer":"a<CPA_DONE>"}`,
  '{"answer":"a<CPA_DONE>}',
])('%j stays as it is', (text) => expect(unwrapAnswerJson(text)).toBe(text))
