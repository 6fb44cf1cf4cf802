/*
 * Tests the small pure helpers that forms and attendance build on: exact decimals, groups of
 * capitals, what a formula reads and gives, quantities of hours and days, and the badge for open
 * tasks. Each table pairs an input with the expected value, with no store or request involved.
 */
import { expect, test } from 'vitest'
import { oaTodoBadge } from '#shared/office/todoBadge.ts'
import { formatQuantity, hoursPerDay, hoursToDays } from '../attendance/quantities.ts'
import { capitalsGroup } from './capitals.ts'
import {
  alignDecimals,
  decimalText,
  decimalToValue,
  FormComputeError,
  isEmptyFormValue,
  parseDecimal,
  parseDecimalOrThrow,
} from './decimals.ts'
import { type FormFormula, formulaSources, isNumericField } from './formFields.ts'

// Trailing zeros stay in the units and the scale, so 1.50 is 150 at scale 2. 24 digits before the
// point are the most that is read.
test.each([
  ['1.50', 150n, 2],
  [' -0.5 ', -5n, 1],
  [12, 12n, 0],
  ['9'.repeat(24), BigInt('9'.repeat(24)), 0],
])('%j is read exactly', (value, units, scale) => expect(parseDecimal(value)).toEqual({ units, scale }))

// Numbers are judged by their text: 1e21 turns into `1e+21` and 1e-7 into `1e-7`, and the pattern
// takes no exponent.
test.each(['', '1.', '.5', '+1', '1e3', '1.1234567', '9'.repeat(25), 1e21, 1e-7, Number.NaN, null, true])(
  '%j is no number of a form',
  (value) => expect(parseDecimal(value)).toBeUndefined(),
)

// Digits are padded to one more than the scale, so 5 at scale 3 becomes 0005 and then 0.005.
test.each([
  [-1500n, 3, '-1.5'],
  [0n, 2, '0'],
  [5n, 3, '0.005'],
  [1200n, 0, '1200'],
])('%d at scale %d reads %s', (units, scale, text) => expect(decimalText({ units, scale })).toBe(text))

test('sums are exact', () => {
  const [a, b, scale] = alignDecimals(parseDecimalOrThrow('0.1', ''), parseDecimalOrThrow('0.25', ''))
  expect(decimalToValue({ units: a + b, scale }, '')).toBe(0.35)
  // As a number this would print as `1e-7`, which can't be read back, so the text is kept. The
  // large one below would lose its last digit as a number and is no tiny value, so it throws.
  expect(decimalToValue({ units: 1n, scale: 7 }, '')).toBe('0.0000001')
  expect(() => decimalToValue({ units: 10n ** 20n + 1n, scale: 0 }, '总额')).toThrow(
    new FormComputeError('「总额」的计算结果超出安全数字范围'),
  )
  expect(() => parseDecimalOrThrow('x', '单价')).toThrow('「单价」需要有效的十进制数字，最多六位小数')
})

test.each([
  [1001, '壹仟零壹'],
  [1010, '壹仟零壹拾'],
  [1100, '壹仟壹佰'],
  [10, '壹拾'],
  [0, ''],
])('%d in capitals is %s', (value, text) => expect(capitalsGroup(value)).toBe(text))

// A sum over a group lists no sources, because `a` is then a key inside the rows and not of this
// level.
test.each<[FormFormula, boolean, string[]]>([
  [{ op: 'amount_uppercase', source: 'a' }, false, ['a']],
  [{ op: 'sum', sources: ['a', 'b'] }, true, ['a', 'b']],
  [{ op: 'sum', sources: ['a'], group: 'g' }, true, []],
  [{ op: 'product', left: 'a', right: 'b' }, true, ['a', 'b']],
  [{ op: 'duration_minutes', start: 'a', end: 'b' }, true, []],
])('%j gives a number: %s', (formula, numeric, sources) => {
  expect(isNumericField({ kind: 'computed', formula })).toBe(numeric)
  expect(formulaSources(formula)).toEqual(sources)
})

test('a computed field without formula gives no number', () => {
  expect(isNumericField({ kind: 'computed' })).toBe(false)
  expect([undefined, null, ' ', 0, 'x'].map(isEmptyFormValue)).toEqual([true, true, true, false, false])
})

test('hours and days', () => {
  expect([7.5, 8, 1 / 3, Number.NaN, '8'].map(formatQuantity)).toEqual(['7.5', '8', '0.3333', '—', '—'])
  // Values that don't work as the length of a day become 24, which is why 12 hours at 0 a day make
  // 0.5 days.
  expect([8, '7.5', ' ', 0, 200, null].map(hoursPerDay)).toEqual([8, 7.5, 24, 24, 24, 24])
  expect([hoursToDays(12, 8), hoursToDays(12, 0), hoursToDays(undefined)]).toEqual(['1.5', '0.5', '—'])
})

// A text is no count, so '3' adds nothing to the 2. The dot shows only while the count is 0.
test.each([
  [[{ todo: 2 }, { todo: '3', ccUpdated: 1 }], { count: 2, dot: false }],
  [[{ todo: 0, ccUpdated: 1 }], { count: 0, dot: true }],
  [[{ todo: -1 }], { count: 0, dot: false }],
])('the badge of %j is %j', (orgs, badge) => expect(oaTodoBadge(orgs)).toEqual(badge))
