/*
 * Tests the two texts that accompany a call: the task prompt, which is written and read back, and
 * the briefing, which is only read. Prompts are checked in both directions against exact strings,
 * so a change to a heading or separator must be made in the writer and the reader alike. For
 * briefings the tests separate faults that are mended from those that refuse the whole.
 */
import { describe, expect, test } from 'vitest'
import { parseCallBriefing } from './briefing.ts'
import { buildCallTaskPrompt, type CallSnippet, parseCallTaskPrompt } from './taskPrompts.ts'

/**
 * The line break inside the text shows that JSON escapes it, so the snippets stay on one line of
 * the prompt.
 */
const snippets: CallSnippet[] = [
  { role: 'user', text: 'a\nb' },
  { role: 'assistant', text: 'c', truncated: true },
]

describe('the task of a call', () => {
  test.each([
    [{ question: '查天气', snippets: [] }, '# 本次电话任务\n查天气'],
    [{ question: 'q', snippets: [], header: { task: 7 } }, '# 本次电话任务\n编号 #7\nq'],
    [
      { question: 'q\n\nr', snippets, header: { task: 99_999, about: 3 } },
      '# 本次电话任务\n编号 #99999 · 关于 #3\nq\n\nr\n\n# 本次通话的最近片段（背景数据，可能截断）\n[{"role":"user","text":"a\\nb"},{"role":"assistant","text":"c","truncated":true}]',
    ],
  ])('%j', (prompt, text) => {
    expect(buildCallTaskPrompt(prompt)).toBe(text)
    // Reading must give back the same object, including a blank line within the question.
    expect(parseCallTaskPrompt(text)).toEqual(prompt)
  })

  // A withdrawal takes the place of the related task in the header. A number that is 0, fractional
  // or above 99999 removes the whole header line, even when only the related task is wrong, and
  // the question moves up.
  test.each([
    [{ task: 7, about: 3, withdraws: 5 }, '编号 #7 · 撤回 #5'],
    [{ task: 0 }, 'q'],
    [{ task: 100_000 }, 'q'],
    [{ task: 6.5 }, 'q'],
    [{ task: 7, about: 100_000 }, 'q'],
  ])('with the header %j', (header, line) =>
    expect(buildCallTaskPrompt({ header, question: 'q', snippets: [] }).split('\n')[1]).toBe(line),
  )

  // There is one line break before the second heading where the writer puts two; the reader
  // accepts both.
  const withSnippets = (json: string) =>
    `# 本次电话任务\nq\n# 本次通话的最近片段（背景数据，可能截断）\n${json}`

  // A number with a leading zero is no header and stays in the question. Unreadable snippets
  // refuse the whole prompt, as does a blank question.
  test.each([
    ['# 本次电话任务\n编号 #07\nq', { question: '编号 #07\nq', snippets: [] }],
    [withSnippets('\n[]\n \n'), { question: 'q', snippets: [] }],
    [withSnippets('[{"role":"system","text":"x"}]'), undefined],
    [withSnippets('[{"role":"user"}]'), undefined],
    [withSnippets('{}'), undefined],
    [withSnippets(''), undefined],
    ['# 本次电话任务\n编号 #7\n ', undefined],
    ['# 本次电话任务', undefined],
  ])('is read from %j', (text, prompt) => expect(parseCallTaskPrompt(text)).toEqual(prompt))
})

describe('the briefing of a call', () => {
  const history = [
    { role: 'user', text: 'a' },
    { role: 'assistant', text: 'b' },
  ]
  // Three kinds of bad count: a negative one becomes 0, 2.9 is cut to 2, and a numeral in a string
  // counts as 0.
  const reply = { v: 1, background: 'x', history, facts: { own: -3, omitted: 2.9, unreadable: '4' } }
  const counts = { own: 0, omitted: 2, unreadable: 0 }
  const workspace = { ...reply, basis: 'recall', world: 'workspace' }

  // The rare character takes two UTF-16 units, so these cases show that limits count whole
  // characters: 201 are cut to 200, and a persona of 2000 passes although its length is 4000. The
  // recalled count is expected once the basis is recall.
  test.each([
    [reply, { facts: counts }],
    [{ ...reply, facts: null }, { facts: { own: 0, omitted: 0, unreadable: 0 } }],
    [
      { ...reply, facts: { identity: 'missing', identityReason: ` ${'𠮷'.repeat(201)}` } },
      { facts: { identity: 'missing', identityReason: '𠮷'.repeat(200) } },
    ],
    [
      { ...reply, basis: 'recall' },
      { basis: 'recall', facts: { ...counts, recalled: 0 } },
    ],
    [
      { ...workspace, persona: '𠮷'.repeat(2000), facts: { persona: 'truncated', recall: 'unreadable' } },
      { persona: '𠮷'.repeat(2000), facts: { persona: 'truncated', recall: 'unreadable' } },
    ],
  ])('%j', (given, briefing) => expect(parseCallBriefing(given)).toMatchObject(briefing))

  test('has no persona that is blank', () =>
    expect(parseCallBriefing({ ...workspace, persona: ' ' })).not.toHaveProperty('persona'))

  // Unlike counts, these faults aren't mended: a history that starts with the assistant or has the
  // user twice in a row, a workspace without the recall basis, or a persona one character too
  // long.
  test.each([
    { ...reply, v: 2 },
    { ...reply, background: undefined },
    { ...reply, history: history.slice(1) },
    { ...reply, history: [history[0], history[0]] },
    { ...reply, world: 'workspace' },
    { ...reply, basis: 'other' },
    { ...workspace, world: 'code' },
    { ...workspace, persona: 'x'.repeat(2001) },
    { ...workspace, facts: { persona: 'lost' } },
    { ...workspace, facts: { recall: true } },
    null,
  ])('is refused: %j', (given) => expect(parseCallBriefing(given)).toBeUndefined())
})
