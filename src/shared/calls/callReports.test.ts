/*
 * Checks the readers of the two call reports and the China time they rely on. Each report is
 * written out once as a valid text; the cases that must fail change one thing in it, so that a
 * refusal comes from that change. Results are compared strictly, which means that a field the
 * report doesn't give must be missing, not undefined.
 */
import { describe, expect, test } from 'vitest'
import { formatBeijingMinute, parseBeijingMinute } from '../beijingTime.ts'
import { parseCallQuestionReport, parseCallResultReport } from './callReports.ts'

/**
 * Holds the hard cases together: a name with a colon and a space in it, a number with separators,
 * a key that the reader doesn't know, and a remark after a spoken line.
 */
const result = `[Phone call result — dial d1]
Outcome: answered
Callee: 王: 先生
Number: 138-0013 8000
Other: ignored
Duration: 1 min 5 s (estimated — no carrier report gave the exact time)
Line fee charged: 12 credits (per minute)
Batch: b1 (call 2 of 3 placed together)
Scheduled for: 2026-03-05 09:07 (Asia/Shanghai)
Retry plan: if not answered, busy or switched off, call again 10 min later, at most 2 more times
Attempt: 2 of up to 3 (retry of dial d0)
Transcript: 3 lines, as played on the line. "Callee" lines are speech recognition and may contain homophone errors.
AI: 您好 [cut off — the callee spoke over it]
Callee: 喂
User (added mid-call, as an instruction to the phone AI): 快 [never reached the phone AI — the call ended first]
[4 more lines not included here; the full transcript stays on the server under dial d1]`

describe('the result of a call', () => {
  // Windows line ends and blanks around the text must make no difference.
  test('is read whole', () =>
    expect(parseCallResultReport(` ${result.replaceAll('\n', '\r\n')}\n`)).toStrictEqual({
      dialId: 'd1',
      calleeName: '王: 先生',
      number: '13800138000',
      outcome: 'answered',
      confirmed: true,
      durationSec: 65,
      durationEstimated: true,
      chargedCredits: 12,
      transcriptSource: 'played',
      turns: [
        { role: 'assistant', content: '您好', interrupted: true },
        { role: 'user', content: '喂' },
        { role: 'owner', content: '快', undelivered: true },
      ],
      omittedTurns: 4,
      batchId: 'b1',
      batchIndex: 2,
      batchSize: 3,
      scheduledAt: Date.UTC(2026, 2, 5, 1, 7),
      attempt: 2,
      retryOf: 'd0',
      retryPlan: { afterSec: 600, times: 2 },
    }))

  // The source of the transcript has parentheses of its own inside the outer ones.
  const short = `[Phone call result — dial d1]
Outcome: not confirmed
Callee: (no name)
Number: 1
Final: no — the server did not confirm that the call ended; the outcome below is the last state seen
Transcript: none — no speech was recorded (from our phone AI's own log (lines the callee talked over may not have been heard in full)).`

  test('may say little', () =>
    expect(parseCallResultReport(short)).toStrictEqual({
      dialId: 'd1',
      calleeName: '',
      number: '1',
      outcome: 'unknown',
      confirmed: false,
      transcriptSource: 'model',
      turns: [],
    }))

  // "toString" is a name that every plain object inherits, so it catches a lookup that doesn't ask
  // for own keys. Four lines follow the transcript's header: with a count of 5 the text ends too
  // early, and with 2 a spoken line is left over where only the closing remark may stand.
  test.each([
    ['another first line', ['— dial d1]', '- dial d1]']],
    ['an empty line', ['Number:', '\nNumber:']],
    ['an unknown outcome', ['answered', 'toString']],
    ['no callee', ['Callee: 王', 'Called: 王']],
    ['credits in words', ['12 credits', 'twelve credits']],
    ['a day that is none', ['2026-03-05', '2026-02-30']],
    ['a time without its zone', [' (Asia/Shanghai)', '']],
    ['another source', ['as played on the line', 'as heard']],
    ['too few lines', ['3 lines,', '5 lines,']],
    ['too many lines', ['3 lines,', '2 lines,']],
    ['the end of another call', ['under dial d1', 'under dial d2']],
  ])('is no report with %s', (_, [from = '', to = '']) => {
    // Without this, a row whose text no longer occurs in the report would test the unchanged one.
    expect(result).toContain(from)
    expect(parseCallResultReport(result.replace(from, to))).toBeUndefined()
  })
})

const question = `[Phone call question — dial d1, question q1]
Callee: 王
Number: 1
Question: 几点到?
Call so far: 1 line (the 3 earlier lines left out)
Callee: 喂`

// The `s` flag lets the dot run over line ends, so the spoken line goes together with the header.
test.each([
  [question, { turns: [{ role: 'user', content: '喂' }], earlierTurns: 3 }],
  [question.replace(/Call so far.*/s, 'Call so far: no lines recorded yet'), { turns: [] }],
])('the question of a call: %j', (text, rest) =>
  expect(parseCallQuestionReport(text)).toStrictEqual({
    dialId: 'd1',
    questionId: 'q1',
    calleeName: '王',
    number: '1',
    question: '几点到?',
    ...rest,
  }),
)

// In turn: an empty question, fewer lines than announced, a line too many, and no question id.
test.each([
  question.replace('几点到?', ''),
  question.replace('Callee: 喂', ''),
  `${question}\nmore`,
  question.replace(', question q1', ''),
])('%j is no question', (text) => expect(parseCallQuestionReport(text)).toBeUndefined())

// Half past midnight on 1 January in China is still 16:30 on 31 December in UTC. `Date.UTC` counts
// months from 0.
test.each([
  ['2026-03-05T09:07', Date.UTC(2026, 2, 5, 1, 7)],
  [' 2026-01-01 00:30 ', Date.UTC(2025, 11, 31, 16, 30)],
  ['2026-02-30 10:00', undefined],
  ['2026-02-03 24:00', undefined],
  ['2026-3-5 09:07', undefined],
])('%j in China', (text, time) => {
  expect(parseBeijingMinute(text)).toBe(time)
  if (time !== undefined) expect(formatBeijingMinute(time)).toBe(text.trim().replace('T', ' '))
})
