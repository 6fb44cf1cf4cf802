/*
 * Follows a form's fields through their life in the designer and on to display. Stored fields
 * become drafts, are changed, checked and turned back into what is saved; after that, the values
 * of a filled form are read as text. Small builders make drafts in which just what matters to a
 * case is spelled out. Several cases guard data the code doesn't know itself, which has to survive
 * a round trip.
 */
import { expect, test } from 'vitest'
import type { OaApprovalType } from '../../approvalType.ts'
import type { FormFormula, OaFormField } from '../../forms/formFields.ts'
import { readFormField } from '../../readApprovalTypes.ts'
import { withKind } from './fieldChanges.ts'
import { type FieldDraft, toFieldDraft, toWireField } from './fieldDrafts.ts'
import { approvalFormView, formFieldText, readFormView } from './formDisplay.ts'
import { validateFieldDrafts } from './validateFieldDrafts.ts'

/**
 * Stands in for the translator, so the expected texts are the source texts themselves.
 */
const same = (text: string) => text

/**
 * Key and label default to the kind, so drafts of different kinds don't clash; two of one kind
 * need a key given, as in `numbers`.
 */
const draft = (kind: FieldDraft['kind'], more: Partial<FieldDraft> = {}): FieldDraft => ({
  id: 0,
  key: kind,
  label: kind,
  kind,
  required: false,
  optionsText: '',
  ...more,
})
const computed = (formula: FormFormula, key = 'it') => draft('computed', { key, label: key, formula })
const group = (fields: FieldDraft[], more: Partial<FieldDraft> = {}) => draft('group', { fields, ...more })
const numbers = [draft('number'), draft('number', { key: 'other' })]
/**
 * Without `from` the `group` property is absent altogether, which makes it a sum of plain fields.
 */
const sum = (sources: string[], from?: string): FormFormula => ({
  op: 'sum',
  sources,
  ...(from && { group: from }),
})

// The first text equals the stored choices joined, so these are returned untouched. The second
// differs, and as a stored choice has a comma, only "、" separates: "5,000元以下、 更多" gives two
// choices, the second trimmed.
test.each([
  ['stay as they are', '5,000元以下、5,000元以上', ['5,000元以下', '5,000元以上']],
  ['are cut up where somebody did so', '5,000元以下、 更多', ['5,000元以下', '更多']],
])('choices with commas in them %s', (_, optionsText, options) => {
  const stored = { key: 'size', label: '金额', kind: 'select', required: true } as const
  const field = toFieldDraft({ ...stored, options: ['5,000元以下', '5,000元以上'] }, 0)
  expect(toWireField({ ...field, optionsText }).options).toEqual(options)
})

// An empty string means that the form is sound. Keys count as they are saved, so "text " clashes
// with "text", and "、 ," holds nothing but separators and blanks, hence no choices. In the last
// case b uses a for both factors: meeting a field twice is no circle as long as it doesn't lead
// back to itself.
test.each<[string, FieldDraft[], string]>([
  ['a blank key', [draft('text', { key: ' ' })], '字段需填写合法 key 和显示名（最长 32 字）'],
  ['a long label', [draft('text', { label: '字'.repeat(33) })], '字段需填写合法 key 和显示名（最长 32 字）'],
  ['a key twice', [draft('text'), draft('date', { key: 'text ' })], '字段 key 不能重复'],
  ['an empty group', [group([])], '明细组需要一层子字段，不能嵌套或留空'],
  ['a group in a group', [group([group([draft('text')])])], '明细组需要一层子字段，不能嵌套或留空'],
  ['no row allowed', [group([draft('text')], { maxItems: 0 })], '明细行数范围无效'],
  ['a link in a group', [group([draft('link')])], '关联审批单字段请放在明细组外'],
  ['no choices', [draft('select', { optionsText: '、 ,' })], '单选须填写 1–20 个选项，每项最长 32 字'],
  ['no rule', [draft('computed')], '计算字段需要计算规则'],
  [
    'half a break',
    [draft('date'), computed({ op: 'duration_minutes', start: 'date', end: 'date', breakStart: '12:00' })],
    '「it」的休息时段需写成 HH:mm，起止都要填',
  ],
  ['itself', [computed(sum(['it']))], '计算字段「it」存在循环引用'],
  ['a circle', [computed(sum(['b']), 'a'), computed(sum(['a']), 'b')], '计算字段「a」存在循环引用'],
  ['nothing to sum', [computed(sum([]))], '「it」至少选择一个求和字段'],
  [
    'two columns',
    [group(numbers), computed(sum(['number', 'other'], 'group'))],
    '「it」的合计必须引用一个明细组里的数字字段',
  ],
  [
    'a group summed from a row',
    [group([...numbers, computed(sum(['number'], 'group'))])],
    '「it」不能在明细行内跨组求和',
  ],
  ['a sound form', [group(numbers), computed(sum(['number'], 'group')), draft('link')], ''],
  [
    'one result used twice',
    [...numbers, computed(sum(['number']), 'a'), computed({ op: 'product', left: 'a', right: 'a' }, 'b')],
    '',
  ],
])('%s', (_, drafts, problem) => expect(validateFieldDrafts(drafts)).toBe(problem))

test('what another kind has left over is not saved', () => {
  const stored: OaFormField = {
    key: 'k',
    label: '类别',
    kind: 'select',
    required: true,
    options: ['甲', '乙'],
  }
  expect(toWireField(toFieldDraft(stored, 0))).toEqual(stored)
  // The spread leaves the options and the stored select in the draft and adds a formula. As the
  // stored kind is no longer the draft's, `toWireField` takes none of it over.
  const changed = { ...toFieldDraft(stored, 0), kind: 'text', formula: sum([]), key: ' k ' } as const
  expect(toWireField(changed)).toEqual({ key: 'k', label: '类别', kind: 'text', required: true })
})

// Each row has a change and what it should add to the plain field. `toEqual` is strict about
// extras, so the row with another kind also proves that `hint` and `showIf` are gone; going back
// to number brings them back, because `stored` was kept all along.
test.each<[string, (field: FieldDraft) => FieldDraft, object]>([
  ['a new name', (field) => ({ ...field, label: '钱' }), { label: '钱', hint: '元', showIf: { key: 'a' } }],
  ['another kind', (field) => withKind(field, 'date'), { kind: 'date' }],
  [
    'another kind by mistake',
    (field) => withKind(withKind(field, 'date'), 'number'),
    { hint: '元', showIf: { key: 'a' } },
  ],
])('a field with %s keeps what only newer apps know as long as that can hold', (_, change, expected) => {
  const plain = { key: 'sum', label: '金额', kind: 'number', required: true }
  const relayed = { ...plain, hint: '元', showIf: { key: 'a' } }
  const field = change(toFieldDraft(readFormField(relayed)!, 0))
  expect(toWireField(field)).toEqual({ ...plain, ...expected })
  // The same has to hold further down: `round` inside a formula and the extras of a column are to
  // come through a group.
  const formula = { op: 'product', left: 'a', right: 'b', round: 2 }
  const items = { ...plain, kind: 'group', fields: [relayed, { ...plain, kind: 'computed', formula }] }
  // A partial match is needed, since saving a group writes `minItems` and `maxItems`, which
  // `items` doesn't have.
  expect(toWireField(toFieldDraft(readFormField(items)!, 0))).toMatchObject(items)
})

test('whoever taps another kind by mistake finds the columns again', () => {
  const items = group(numbers, { maxItems: 5 })
  // The columns and the limit of 5 stay in the draft while it is a text; `minItems` was not set
  // before and is filled in on the way back.
  expect(withKind(withKind(items, 'text'), 'group')).toEqual({ ...items, minItems: 0 })
})

const cells = [draft('number'), draft('file')].map(toWireField)
const minutes = { op: 'duration_minutes', start: 'a', end: 'b' } as const
// A detail row that is no object, like the 5, reads as a row with nothing filled in. 100 minutes
// are 1.666… hours, rounded to 1.67, and 01:00 in UTC reads as 09:00, eight hours ahead. The
// object whose `toString` is a number would make `String()` throw, so it has to be caught before
// it is turned into text.
test.each([
  ['group', [{ number: 2, file: ['f'] }, 5], '1. number:2；file:1 个附件 | 2. number:—；file:0 个附件'],
  ['computed', 90, '90 分钟（1.5 小时）'],
  ['computed', '100', '100 分钟（1.67 小时）'],
  ['computed', '', ''],
  ['link', ['x'], '—'],
  ['link', 'BX-1', 'BX-1'],
  ['date', '2024-05-06T01:00Z', '2024-05-06 09:00'],
  ['text', undefined, '—'],
  ['text', { toString: 1 }, '—'],
] as const)('%s %j reads "%s"', (kind, value, text) => {
  const entry = { key: 'k', label: 'k', kind, value, fields: cells, formula: minutes }
  expect(formFieldText(entry, same)).toBe(text)
})

test("without the relay's view the type tells how to read a form, detail rows included", () => {
  const fields = [
    { key: 'items', label: '明细', kind: 'group', required: true, fields: cells },
    { key: 'links', label: '关联', kind: 'link', required: false },
  ] satisfies OaFormField[]
  // The cast is there because these types have just the name, which is matched with `typeName`,
  // and the fields.
  const types = [{ name: '报销', fields }] as unknown as OaApprovalType[]
  // `constructor` is a name that plain objects inherit, so a careless lookup would find something
  // for it. No field of the type has it, so it is expected last, as text under its own key.
  const form = { items: [{ number: 3 }], links: ['a'], constructor: 'x' }
  expect(approvalFormView({ typeName: '报销', form }, types)).toEqual([
    { key: 'items', label: '明细', kind: 'group', value: form.items, fields: cells },
    { key: 'links', label: '关联', kind: 'link', value: '—' },
    { key: 'constructor', label: 'constructor', kind: 'text', value: 'x' },
  ])
  // A view that came with the form wins over the type. The unknown kind is read as text, and the
  // null entry is dropped.
  const formView = readFormView([{ key: 'a', label: '甲', kind: 'new', value: 1 }, null])
  expect(approvalFormView({ typeName: '报销', form, formView }, types)).toEqual([
    { key: 'a', label: '甲', kind: 'text', value: 1 },
  ])
})
