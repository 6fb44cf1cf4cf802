/*
 * Checks the limits of a design from both sides and what is written for its visibility, without a
 * page or a relay. The helpers build a design that is valid apart from the one thing a case
 * changes, so the expected message can't come from another rule.
 */
import { expect, test } from 'vitest'
import type { FieldDraft } from '../form/fieldDrafts.ts'
import { type ApprovalTypeDraft, toTypeDraft, toTypeWrite, validateTypeDraft } from './typeDraft.ts'

const field = (key: string, more: Partial<FieldDraft> = {}): FieldDraft => ({
  id: 0,
  key,
  label: key,
  kind: 'text',
  required: false,
  optionsText: '',
  ...more,
})
/**
 * Gives the fields distinct keys, f0, f1 and so on, so that only their number can matter.
 */
const fields = (count: number) => Array.from({ length: count }, (_, at) => field(`f${at}`))
const step = (count: number) => ({
  id: 0,
  approvers: Array.from({ length: count }, String),
  mode: 'all' as const,
})
/**
 * Starts from an empty draft, which is open to everybody, and needs just a name to be valid.
 */
const design = (more: Partial<ApprovalTypeDraft> = {}) => ({ ...toTypeDraft(), name: '采购', ...more })
/**
 * Restricted, yet with nobody on the lists.
 */
const some = { all: false, members: [], departments: [], roles: [] }
const unknownSettings = '当前服务不支持这些新配置，请更新服务后再保存'
const brokenFlow = '审批链最多 10 级，每级和抄送最多 20 人，节点不能为空'

// The columns are title, change, expected problem and `formV2`, which is true if left out. An
// emoji has a string length of 2, so 24 of them pass only because characters are counted, not
// `length`.
test.each<[string, Partial<ApprovalTypeDraft>, string, boolean?]>([
  ['24 emoji', { name: '😀'.repeat(24) }, ''],
  ['25 emoji', { name: '😀'.repeat(25) }, '类型名须为 1–24 字'],
  ['20 fields', { fields: fields(20) }, ''],
  ['21 fields', { fields: fields(21) }, '表单字段最多 20 个'],
  [
    'detail rows on an older relay',
    { fields: [field('g', { kind: 'group', fields: fields(1) })] },
    unknownSettings,
    false,
  ],
  ['a restriction on an older relay', { visibility: { ...some, roles: ['admin'] } }, unknownSettings, false],
  ['a restriction to nobody', { visibility: some }, '请选择至少一个可见成员、部门或角色，或改回全体成员'],
  ['a link to nothing', { fields: [field('l', { kind: 'link' })] }, '关联审批须选择目标类型'],
  ['ten steps of twenty', { steps: Array.from({ length: 10 }, () => step(20)) }, ''],
  ['eleven steps', { steps: Array.from({ length: 11 }, () => step(1)) }, brokenFlow],
  ['an empty step', { steps: [step(0)] }, brokenFlow],
  ['21 copies', { cc: step(21).approvers }, brokenFlow],
])('%s', (_, more, problem, formV2 = true) => expect(validateTypeDraft(design(more), formV2)).toBe(problem))

test('a kind that is for everybody again is saved without its former restriction', () => {
  // The lists are still filled, as they are after switching back to everybody.
  const draft = design({ visibility: { all: true, members: ['lin'], departments: ['d'], roles: ['admin'] } })
  const write = toTypeWrite(draft, { formV2: true, icon: false })
  expect(write.visibility).toEqual({ members: [], departments: [], roles: [] })
  expect(write).not.toHaveProperty('icon')
  expect(toTypeWrite(draft, { formV2: false, icon: true })).not.toHaveProperty('visibility')
})
