/*
 * Checks the references between the fields of a form, which go by key, and gives the first problem
 * or undefined. Each level, the top or the inside of a group, gets its own map of fields, against
 * which the formulas are checked one by one. Cycles are looked for last, once the formulas of that
 * level are known to name suitable fields.
 */
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { parseClockMinutes } from '#shared/office/fieldDates.ts'
import {
  type FormFormula,
  formulaSources,
  isDateField,
  isNumericField,
  type OaFormField,
} from '../../forms/formFields.ts'

type Level = ReadonlyMap<string, OaFormField>

const levelOf = (fields: readonly OaFormField[]): Level => new Map(fields.map((field) => [field.key, field]))

const isNumeric = (level: Level, key: string) => {
  const field = level.get(key)
  return field !== undefined && isNumericField(field)
}

const isDate = (level: Level, key: string) => {
  const field = level.get(key)
  return field !== undefined && isDateField(field)
}

/**
 * Without a group the sum adds up fields of its own level, one or more. With a group it totals
 * exactly one numeric field inside it, and may then stand only at the top.
 */
function sumProblem(formula: Extract<FormFormula, { op: 'sum' }>, level: Level, isTop: boolean) {
  const { group: groupKey, sources } = formula
  if (sources.length === 0) return tr('「{name}」至少选择一个求和字段')
  if (!groupKey)
    return sources.every((key) => isNumeric(level, key))
      ? undefined
      : tr('「{name}」的求和项必须是数字或数值计算字段')
  if (!isTop) return tr('「{name}」不能在明细行内跨组求和')
  const group = level.get(groupKey)
  const [source, ...others] = sources
  const isSound =
    group?.kind === 'group' && source && others.length === 0 && isNumeric(levelOf(group.fields ?? []), source)
  return isSound ? undefined : tr('「{name}」的合计必须引用一个明细组里的数字字段')
}

function formulaProblem(formula: FormFormula, level: Level, isTop: boolean) {
  switch (formula.op) {
    case 'duration_minutes': {
      const { breakEnd, breakStart, end, start } = formula
      if (!isDate(level, start) || !isDate(level, end))
        return tr('「{name}」的开始和结束必须引用日期时间字段')
      // Both times have to parse as soon as either is given: a start of 12:00 with no end is
      // refused, while leaving out both is fine.
      const isBreakSound = [breakStart, breakEnd].every((time) => parseClockMinutes(time) !== undefined)
      if ((breakStart || breakEnd) && !isBreakSound) return tr('「{name}」的休息时段需写成 HH:mm，起止都要填')
      return
    }
    case 'amount_uppercase':
      return isNumeric(level, formula.source) ? undefined : tr('「{name}」必须引用金额或数字字段')
    case 'sum':
      return sumProblem(formula, level, isTop)
    case 'product':
      return isNumeric(level, formula.left) && isNumeric(level, formula.right)
        ? undefined
        : tr('「{name}」的乘积项必须是数字或数值计算字段')
  }
}

/** Looks for a computed field that needs itself, directly or by way of others. */
function cycleProblem(level: Level): string | undefined {
  // Keys whose sources have all been followed without a cycle; a source shared by several formulas
  // is walked only once.
  const sound = new Set<string>()
  const visit = (key: string, path: readonly string[]): string | undefined => {
    const field = level.get(key)
    if (field?.kind !== 'computed' || !field.formula || sound.has(key)) return
    // The path holds the keys that led here. If a needs b and b needs a, the visits are a with [],
    // b with [a], then a with [a, b], which is reported under the label of a.
    if (path.includes(key))
      return fillPlaceholders(tr('计算字段「{name}」存在循环引用'), { name: field.label || key })
    for (const source of formulaSources(field.formula)) {
      const problem = visit(source, [...path, key])
      if (problem) return problem
    }
    sound.add(key)
  }
  for (const key of level.keys()) {
    const problem = visit(key, [])
    if (problem) return problem
  }
}

/** What is wrong with how the fields of a form refer to each other; the first of it. */
export function validateFormSchema(fields: readonly OaFormField[], isTop = true): string | undefined {
  const level = levelOf(fields)
  for (const { fields: children = [], formula, kind, label: name } of fields) {
    if (kind === 'group') {
      if (!isTop) return fillPlaceholders(tr('「{name}」不能嵌套明细组'), { name })
      // The children form a level of their own, so a formula in a row can't refer to fields
      // outside its group.
      const problem = validateFormSchema(children, false)
      if (problem) return problem
    }
    const problem = kind === 'computed' && formula && formulaProblem(formula, level, isTop)
    // The messages of formulaProblem still hold {name}; it is filled in here, where the label is
    // at hand.
    if (problem) return fillPlaceholders(problem, { name })
  }
  return cycleProblem(level)
}
