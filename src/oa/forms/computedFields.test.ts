/*
 * Checks the capitals of an amount first, then computed fields through `evaluateComputedFields`.
 * `resultOf` puts one computed field, called `result`, behind a fixed set of inputs and returns
 * its value. One table holds results and the other the messages of failures, which name the field
 * by its label.
 */
import { expect, test } from 'vitest'
import { rmbUppercase } from './capitals.ts'
import { evaluateComputedFields } from './computedFields.ts'
import type { FormFormula, OaFormField } from './formFields.ts'

// 90071992547409.91 is the largest safe integer in fen, and one fen more gives an empty text. The
// 33 zeros are refused for their length, though they are worth nothing.
test.each<[unknown, string]>([
  [0, '人民币零元整'],
  ['-0', '人民币零元整'],
  ['0.05', '人民币零元零伍分'],
  ['10.5', '人民币壹拾元伍角'],
  ['1010', '人民币壹仟零壹拾元整'],
  ['20005', '人民币贰万零伍元整'],
  ['1000000.01', '人民币壹佰万元零壹分'],
  ['100010000', '人民币壹亿零壹万元整'],
  ['-12.30', '人民币负壹拾贰元叁角'],
  ['90071992547409.91', '人民币玖拾万亿零柒佰壹拾玖亿玖仟贰佰伍拾肆万柒仟肆佰零玖元玖角壹分'],
  ['90071992547409.92', ''],
  ...['+1', '1e3', '1.005', '', `0${'0'.repeat(32)}`, null].map((value): [unknown, string] => [value, '']),
])('%j in capitals is "%s"', (value, text) => expect(rmbUppercase(value)).toBe(text))

const field = (key: string, kind: OaFormField['kind'], more: Partial<OaFormField> = {}): OaFormField => ({
  key,
  label: key,
  kind,
  required: false,
  ...more,
})
const computed = (formula: FormFormula, key = 'result') => field(key, 'computed', { formula })
/**
 * `constructor` is a field here because a plain lookup would find the function that objects
 * inherit. Left blank, it has to count as blank.
 */
const inputs = [
  ...['a', 'b', 'constructor'].map((key) => field(key, 'number')),
  ...['from', 'to'].map((key) => field(key, 'datetime')),
  field('rows', 'group'),
]
/**
 * A break that isn't given is left out of the formula altogether, not set to undefined.
 */
const lasts = (breakStart?: string, breakEnd?: string): FormFormula => ({
  op: 'duration_minutes',
  start: 'from',
  end: 'to',
  ...(breakStart && { breakStart }),
  ...(breakEnd && { breakEnd }),
})
const sum: FormFormula = { op: 'sum', sources: ['a', 'b'] }
const product: FormFormula = { op: 'product', left: 'a', right: 'b' }
const groupSum: FormFormula = { op: 'sum', group: 'rows', sources: ['a'] }
const resultOf = (formula: FormFormula, values: Record<string, unknown>) =>
  evaluateComputedFields([...inputs, computed(formula)], values).result

// The minutes are the whole stretch less each break: 09:00 to 18:00 is 540 - 60 = 480, and the
// same until the next evening 1980 - 120 = 1860. The night break runs over midnight, so 240 - 120
// = 120 remain. From 2024-01-01 to 2025-01-01 there are exactly 366 days, which is still allowed.
test.each<[string, FormFormula, Record<string, unknown>, unknown]>([
  ['a sum is exact', sum, { a: '0.1', b: '0.2' }, 0.3],
  ['a sum skips what is blank', sum, { a: ' ', b: 2 }, 2],
  ['nothing has no sum yet', sum, { a: '' }, ''],
  ['a product', product, { a: '1.5', b: '2' }, 3],
  ['a tiny product stays exact', product, { a: '0.000001', b: '0.000001' }, '0.000000000001'],
  ['half a product is none', product, { a: '2' }, ''],
  ['an empty group', groupSum, { rows: [] }, 0],
  ['a column', groupSum, { rows: [{ a: '1.10' }, { a: '' }, { a: 2 }] }, 3.1],
  [
    'a key that every object has',
    { op: 'sum', sources: ['constructor', 'a'] },
    JSON.parse('{"a":"2"}') as Record<string, unknown>,
    2,
  ],
  ['a working day', lasts('12:00', '13:00'), { from: '2024-05-06T09:00', to: '2024-05-06T18:00' }, 480],
  ['two days', lasts('12:00', '13:00'), { from: '2024-05-06T09:00', to: '2024-05-07T18:00' }, 1860],
  ['dates alone', lasts('12:00', '13:00'), { from: '2024-05-06', to: '2024-05-07' }, 1380],
  ['one date alone', lasts(), { from: '2024-05-06', to: '2024-05-06' }, ''],
  ['a night', lasts('23:00', '01:00'), { from: '2024-05-06T22:00', to: '2024-05-07T02:00' }, 120],
  ['no end yet', lasts(), { from: '2024-05-06' }, ''],
  ['exactly the longest', lasts(), { from: '2024-01-01', to: '2025-01-01' }, 366 * 1440],
])('%s', (_, formula, values, result) => expect(resultOf(formula, values)).toBe(result))

// One day more than the longest stretch fails, and so do 30 odd seconds, as 59.5 minutes are no
// whole number. The product of the two large numbers can't be kept exactly as a number.
test.each<[FormFormula, Record<string, unknown>, string]>([
  [sum, { a: '1e3', b: '' }, '「result」需要有效的十进制数字，最多六位小数'],
  [product, { a: '99999999999', b: '99999999999' }, '「result」的计算结果超出安全数字范围'],
  [{ op: 'amount_uppercase', source: 'a' }, { a: '1.005' }, '「result」需要来源金额为最多两位小数的安全金额'],
  [{ op: 'sum', sources: ['result'] }, {}, '「result」存在循环引用'],
  [groupSum, { rows: 'x' }, '「result」引用的明细组格式不正确'],
  [groupSum, { rows: [[]] }, '「result」引用的明细行格式不正确'],
  [
    lasts(),
    { from: '2024-05-06', to: '2024-05-05' },
    '「result」需要有效的开始、结束时间，且结束必须晚于开始',
  ],
  [lasts(), { from: '2024-01-01', to: '2025-01-02' }, '「result」的单次时长不能超过 366 天'],
  [lasts(), { from: '2024-05-06T09:00:30', to: '2024-05-06T10:00' }, '「result」扣除休息后必须为正整数分钟'],
])('%j of %j fails', (formula, values, message) => expect(() => resultOf(formula, values)).toThrow(message))
