/*
 * Feeds steps of a phone tool to their readers and pins down what is kept. A step survives when an
 * optional field is bad and loses just that field, while a list drops the steps it can't read. The
 * end covers the names of apps and the texts for error codes.
 */
import { describe, expect, test } from 'vitest'
import { phoneErrorText } from './phoneErrors.ts'
import { appLabelsOf, parsePhoneSteps, validatePhoneStep } from './phoneSteps.ts'

/**
 * The least that makes a step. A row that expects just this shows that its other fields were
 * dropped.
 */
const tap = { action: 'tap', status: 'ok' }

// The strict comparison also fails on a key that holds undefined, so a dropped field must be
// absent. Index 2.7 of 3 is cut to 2, while 0 and 4 lie outside 1 to 3 and are dropped with their
// total. Of the scroll values, 'a ' is trimmed, '' and 1 are skipped, and 'a' with 23 of the 30
// 'b' makes 24.
test.each([
  [
    { ...tap, action: 'a'.repeat(41) },
    { ...tap, action: `${'a'.repeat(40)}…` },
  ],
  [{ ...tap, code: 'e_x', change: 'other', host: 'toString' }, tap],
  [{ ...tap, code: `E${'X'.repeat(60)}` }, tap],
  [
    { ...tap, code: 'E_X1', change: 'unknown', host: 'budget' },
    { ...tap, code: 'E_X1', change: 'unknown', host: 'budget' },
  ],
  [{ ...tap, index: 0, total: 3 }, tap],
  [{ ...tap, index: 4, total: 3 }, tap],
  [
    { ...tap, index: 2.7, total: 3 },
    { ...tap, index: 2, total: 3 },
  ],
  [{ ...tap, switched: true, app: { appLabel: 'x' } }, tap],
  [
    { ...tap, switched: true, app: { packageName: ' a.b ', appLabel: '' } },
    { ...tap, app: { packageName: 'a.b' }, switched: true },
  ],
  [
    {
      ...tap,
      scroll: {
        values: ['a ', '', 1, ...Array(30).fill('b')],
        picker: 1,
        edge: true,
        requested: -1,
        performed: 2.5,
      },
    },
    { ...tap, scroll: { values: ['a', ...Array(23).fill('b')], performed: 2, edge: true } },
  ],
  [
    { ...tap, hunt: { swipes: 1 }, submitted: false, fallback: 'x' },
    { ...tap, submitted: false },
  ],
  [
    { ...tap, hunt: { found: false, swipes: 1 }, text: ' a\n b ' },
    { ...tap, hunt: { found: false, swipes: 1 }, text: 'a b' },
  ],
])('the step %j', (value, step) => expect(validatePhoneStep(value)).toStrictEqual(step))

describe('the steps of a phone tool', () => {
  const record = (steps: unknown[], fields: object = {}) => ({ kind: 'phone-steps', steps, ...fields })

  // Of 70 steps 64 are kept, and skipped stays the record's own number, cut from 2.5 to 2. In the
  // second row two steps are unreadable, and a skipped that is text reads as 0.
  test.each([
    [record(Array(70).fill(tap), { skipped: 2.5 }), 64, 2],
    [record([tap, { ...tap, status: 'x' }, null], { kind: 'phone-observation', skipped: 'x' }), 1, 0],
  ])('are read', (value, count, skipped) => {
    const read = parsePhoneSteps(value)!
    expect([read.steps.length, read.skipped]).toEqual([count, skipped])
  })

  test.each([record([{ action: 'tap' }]), record([tap], { kind: 'steps' }), { kind: 'phone-steps' }, [tap]])(
    'are none in %j',
    (value) => expect(parsePhoneSteps(value)).toBeUndefined(),
  )

  test('name the apps that they touched', () => {
    const opened = (packageName: string, appLabel?: string) =>
      validatePhoneStep({ ...tap, app: { packageName, appLabel } })!
    // The later label of 'a' wins, and 'b', which has none, gets no entry.
    expect([...appLabelsOf([opened('a', 'A'), opened('b'), opened('a', '甲')])]).toEqual([['a', '甲']])
  })
})

// 'toString' must not find the method that plain objects inherit.
test.each([
  ['E_BUSY', '手机还在做上一个动作'],
  ['RELAY_NEW', '没连上手机'],
  ['E_NEW', undefined],
  ['toString', undefined],
  ['', undefined],
])('the error %j reads %s', (code, text) => expect(phoneErrorText(code)).toBe(text))
