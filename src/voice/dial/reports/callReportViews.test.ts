/*
 * Checks how call records and reports become the words and states of a card, without rendering
 * anything. Results go through callResultView, which picks tone and note and shortens transcript
 * lines; live records go through normalizeDial before the question and transcript helpers read
 * them. Each case spreads a few fields over a small valid base, so a row names just what it is
 * about.
 */
import { expect, test } from 'vitest'
import type { CallResultReport } from '#shared/calls/callReports.ts'
import { normalizeDial } from '#shared/calls/dial.ts'
import { dialTranscriptLines } from '../callLines.ts'
import { callResultTexts as texts } from '../dialTexts.ts'
import { callQuestionState, toldAnswer } from './callQuestion.ts'
import { callDurationText, callResultView } from './callResultView.ts'

const report: CallResultReport = {
  dialId: 'd1',
  calleeName: '海棠花店',
  number: '13855120746',
  outcome: 'answered',
  confirmed: true,
  transcriptSource: 'played',
  turns: [],
}

// The third row is both unconfirmed and inferred: the note about a result that isn't final wins
// over the one about a guess.
test.each([
  ['answered', {}, 'ok', undefined],
  ['answered, by a guess', { outcomeSource: 'inferred' }, 'warn', texts.inferred],
  ['the last that was seen', { confirmed: false, outcomeSource: 'inferred' }, 'warn', texts.notFinal],
  ['engaged', { outcome: 'busy' }, 'neutral', undefined],
  ['failed', { outcome: 'failed' }, 'error', undefined],
  ['unclear', { outcome: 'unknown' }, 'warn', undefined],
] as const)('the result: %s', (_, fields, tone, note) => {
  const view = callResultView({ ...report, ...fields })
  expect([view.tone, view.note]).toEqual([tone, note])
})

test('a long line says how much of it is missing', () => {
  const view = callResultView({
    ...report,
    turns: [
      { role: 'assistant', content: '您好…[+120 chars]', interrupted: true },
      { role: 'owner', content: '快', undelivered: true },
    ],
  })
  // The marker at the end is cut off and its number becomes omittedChars. Only the owner's line
  // carries a delivered flag, which toEqual would notice on the other one.
  expect(view.transcript).toEqual([
    { speaker: 'AI', text: '您好', omittedChars: 120, interrupted: true },
    { speaker: '你补充', text: '快', delivered: false },
  ])
})

test.each([
  [45, '45 秒'],
  [65, '1 分 5 秒'],
])('%d seconds', (seconds, text) => expect(callDurationText(seconds, (chinese) => chinese)).toBe(text))

const dial = (fields: object) =>
  normalizeDial({ id: 'd1', to: '1', status: 'in_call', createdAt: 0, turns: [], ...fields })!

test('only what was heard on the line tells who was cut off', () => {
  const cut = { role: 'assistant', content: '您好', interrupted: true }
  const turns = [
    { ...cut, source: 'played' },
    { role: 'user', content: ' ' },
  ]
  // The blank user turn yields no line, and the interruption shows because the cut turn has the
  // source "played"; the same turn without a source loses the flag.
  expect(dialTranscriptLines(dial({ turns }))).toEqual([{ speaker: 'AI', text: '您好', interrupted: true }])
  expect(dialTranscriptLines(dial({ turns: [cut] }))).toEqual([{ speaker: 'AI', text: '您好' }])
})

test('a question waits as long as the call waits for it', () => {
  const pendingQuestion = { id: 'q1', text: '什么颜色？', askedAt: 0 }
  expect(callQuestionState(undefined, 'q1')).toBe('unknown')
  expect(callQuestionState(dial({ pendingQuestion }), 'q1')).toBe('waiting')
  expect(callQuestionState(dial({ pendingQuestion }), 'q0')).toBe('closed')
  // The question is still pending in the record here, so the status alone closes it.
  expect(callQuestionState(dial({ status: 'ended', pendingQuestion }), 'q1')).toBe('closed')
})

// After the label come the fields of each answer turn, whether the record is final, what was sent
// from here, and what counts as told.
test.each<[string, object[], boolean, string | undefined, string | undefined]>([
  ['delivered', [{ delivered: true }], false, undefined, '白色'],
  ['on its way from another screen', [{}], false, undefined, undefined],
  ['on its way from here', [{}], false, '白色', '白色'],
  ['sent here, and too late', [{}], true, '白色', undefined],
  ['the assistant’s', [{ delivered: true, by: 'assistant' }], true, undefined, undefined],
])('an answer counts as told once it got there: %s', (_, answers, isFinal, sent, told) => {
  const turns = answers.map((answer) => ({ role: 'owner', questionId: 'q1', content: '白色', ...answer }))
  expect(toldAnswer('q1', dial({ turns }), isFinal, sent)).toBe(told)
})
