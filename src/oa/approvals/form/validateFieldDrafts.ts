/*
 * Checks the fields being edited and gives the first problem as a translated message, or an empty
 * string. levelProblem walks one level of fields and hands each to fieldProblem, which comes back
 * to levelProblem for the children of a group. Only drafts that pass are turned into wire fields
 * for validateFormSchema, which looks at how they refer to each other.
 */
import { tr } from '#i18n/locale.ts'
import { isNumberBetween } from '#shared/records.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { type FieldDraft, mostRows, optionsOf, toWireField } from './fieldDrafts.ts'
import { validateFormSchema } from './validateFormSchema.ts'

const soundKey = /^[\w-]{1,32}$/
/**
 * Spreading counts code points, so an emoji stored as a surrogate pair counts once where length
 * would say two.
 */
const fits = (text: string) => [...text].length <= 32

function hasSoundRows({ maxItems = mostRows, minItems = 0 }: FieldDraft) {
  return (
    Number.isInteger(minItems) &&
    Number.isInteger(maxItems) &&
    isNumberBetween(maxItems, 1, mostRows) &&
    isNumberBetween(minItems, 0, maxItems)
  )
}

function fieldProblem(draft: FieldDraft, inGroup: boolean): string {
  const { fields = [], formula, kind } = draft
  if (kind === 'group') {
    // Refusing a group inside a group also keeps the recursion to one level below the top.
    if (inGroup || fields.length === 0) return tr('明细组需要一层子字段，不能嵌套或留空')
    return hasSoundRows(draft) ? levelProblem(fields, true) : tr('明细行数范围无效')
  }
  if (kind === 'link' && inGroup) return tr('关联审批单字段请放在明细组外')
  if (kind === 'select') {
    const options = optionsOf(draft)
    if (options.length < 1 || options.length > 20 || !options.every(fits))
      return tr('单选须填写 1–20 个选项，每项最长 32 字')
  }
  return kind === 'computed' && !formula ? tr('计算字段需要计算规则') : ''
}

function levelProblem(drafts: readonly FieldDraft[], inGroup: boolean): string {
  // Each level has its own set, so a field in a group may share its key with one outside.
  const keys = new Set<string>()
  for (const draft of drafts) {
    const key = draft.key.trim()
    if (!soundKey.test(key) || isBlank(draft.label) || !fits(draft.label))
      return tr('字段需填写合法 key 和显示名（最长 32 字）')
    if (keys.has(key)) return tr('字段 key 不能重复')
    keys.add(key)
    const problem = fieldProblem(draft, inGroup)
    if (problem) return problem
  }
  return ''
}

/** Why the fields can't be saved yet; empty when they can. One problem at a time. */
export const validateFieldDrafts = (drafts: readonly FieldDraft[]) =>
  levelProblem(drafts, false) || validateFormSchema(drafts.map(toWireField)) || ''
