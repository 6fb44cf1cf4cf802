/*
 * Fills in the computed fields of one level of a form. `evaluateComputedFields` goes through the
 * fields, and a formula that needs another field has that one evaluated first, so the order of the
 * fields doesn't matter for sums, products and capitals. Blank input mostly gives an empty text,
 * while input that can't be used throws a `FormComputeError` and ends the whole run. Sums and
 * products are exact, as they are reckoned in bigints with a scale.
 */
import { chinaDayStart, fieldTimeEpoch, overlapMs, parseClockMinutes } from '#shared/office/fieldDates.ts'
import { isRecord } from '#shared/records.ts'
import { rmbUppercase } from './capitals.ts'
import {
  alignDecimals,
  type DecimalValue,
  decimalToValue,
  FormComputeError,
  isEmptyFormValue,
  parseDecimalOrThrow,
} from './decimals.ts'
import type { FormFormula, OaFormField } from './formFields.ts'

/** What was entered, by the fields' keys. */
export type FormValues = Readonly<Record<string, unknown>>

const dayMs = 86_400_000
const minuteMs = 60_000
const longestMs = 366 * dayMs

/** A key may be called like something that every object has. */
export const formValue = (values: FormValues, key: string) =>
  Object.hasOwn(values, key) ? values[key] : undefined

type Duration = Extract<FormFormula, { op: 'duration_minutes' }>

/** The part of a stretch of time that falls into the daily break. */
function breakMs(from: number, to: number, { breakEnd, breakStart }: Duration) {
  const [first, last] = [parseClockMinutes(breakStart), parseClockMinutes(breakEnd)]
  // Without two readable clock times, or with a break of no length, nothing is taken off.
  if (first === undefined || last === undefined || first === last) return 0
  // A break that ends earlier on the clock runs over midnight: 23:00 to 01:00 is 60 - 1380 + 1440
  // = 120 minutes.
  const length = (last - first) * minuteMs + (last < first ? dayMs : 0)
  let sum = 0
  // Starts a day early, because last night's break may reach into this stretch. From 00:30 on, a
  // break from 23:00 to 01:00 still takes 30 minutes.
  for (let day = chinaDayStart(from) - dayMs; day <= chinaDayStart(to) + dayMs; day += dayMs) {
    const start = day + first * minuteMs
    sum += overlapMs(from, to, start, start + length)
  }
  return sum
}

const needsOrder = (label: string) => `「${label}」需要有效的开始、结束时间，且结束必须晚于开始`

/** What is wrong with a stretch of time that ends before it begins, or at once. One day may be named by dates alone. */
export function orderProblem({ end, start }: Duration, values: FormValues, label: string) {
  const first = fieldTimeEpoch(formValue(values, start))
  const last = fieldTimeEpoch(formValue(values, end), { end: true })
  // A time that can't be read is NaN and compares as false, so it is not reported here.
  // `durationMinutes` tests for NaN itself.
  return last <= first ? needsOrder(label) : undefined
}

function durationMinutes(formula: Duration, values: FormValues, label: string) {
  const [first, last] = [formValue(values, formula.start), formValue(values, formula.end)]
  if (isEmptyFormValue(first) || isEmptyFormValue(last)) return ''
  const [start, end] = [fieldTimeEpoch(first), fieldTimeEpoch(last)]
  if (Number.isNaN(end - start) || orderProblem(formula, values, label))
    throw new FormComputeError(needsOrder(label))
  // Dates alone count from midnight to midnight, which says nothing about a single day.
  if (end <= start) return ''
  if (end - start > longestMs) throw new FormComputeError(`「${label}」的单次时长不能超过 366 天`)
  const minutes = (end - start - breakMs(start, end, formula)) / minuteMs
  if (minutes <= 0 || !Number.isInteger(minutes))
    throw new FormComputeError(`「${label}」扣除休息后必须为正整数分钟`)
  return minutes
}

function sumOf(values: readonly unknown[], label: string) {
  let total: DecimalValue = { units: 0n, scale: 0 }
  for (const value of values) {
    // Blanks are skipped, so a group without rows, or with nothing but blanks in the column, sums
    // to 0.
    if (isEmptyFormValue(value)) continue
    const [sum, units, scale] = alignDecimals(total, parseDecimalOrThrow(value, label))
    total = { units: sum + units, scale }
  }
  return decimalToValue(total, label)
}

function productOf(left: unknown, right: unknown, label: string) {
  if (isEmptyFormValue(left) || isEmptyFormValue(right)) return ''
  const [a, b] = [parseDecimalOrThrow(left, label), parseDecimalOrThrow(right, label)]
  // Scales add up when units are multiplied: 1.5 times 2 is 15 times 2 at scale 1, thus 3.
  return decimalToValue({ units: a.units * b.units, scale: a.scale + b.scale }, label)
}

function capitalsOf(amount: unknown, label: string) {
  if (isEmptyFormValue(amount)) return ''
  const text = rmbUppercase(amount)
  if (!text) throw new FormComputeError(`「${label}」需要来源金额为最多两位小数的安全金额`)
  return text
}

/** One column of a detail group's rows. */
function columnOf(rows: unknown, key: string, label: string) {
  if (!Array.isArray(rows)) throw new FormComputeError(`「${label}」引用的明细组格式不正确`)
  return rows.map((row: unknown) => {
    if (!isRecord(row)) throw new FormComputeError(`「${label}」引用的明细行格式不正确`)
    return formValue(row, key)
  })
}

/** The values of one level, a form's or a detail row's, with every computed field filled in. */
export function evaluateComputedFields(fields: readonly OaFormField[], values: FormValues): FormValues {
  const byKey = new Map(fields.map((field) => [field.key, field]))
  const finished = new Set<string>()
  const open = new Set<string>()
  // Replaced by a copy with every result, so the caller's `values` stay untouched.
  let filled = values

  const read = (key: string) => {
    evaluate(key)
    return formValue(filled, key)
  }
  const resultOf = (formula: FormFormula, label: string) => {
    switch (formula.op) {
      case 'duration_minutes':
        return durationMinutes(formula, filled, label)
      case 'amount_uppercase':
        return capitalsOf(read(formula.source), label)
      case 'product':
        return productOf(read(formula.left), read(formula.right), label)
      case 'sum': {
        // Reads one column, that of the first source. Computed fields inside the rows aren't
        // evaluated in this run, so the column holds what the rows already have.
        if (formula.group) return sumOf(columnOf(read(formula.group), formula.sources[0] ?? '', label), label)
        const inputs = formula.sources.map(read)
        // Unlike a group, inputs that are all blank give an empty text and not 0.
        return inputs.every(isEmptyFormValue) ? '' : sumOf(inputs, label)
      }
    }
  }
  const evaluate = (key: string) => {
    const field = byKey.get(key)
    // Keys of entered or unknown fields end here too, and `read` then returns what the values
    // hold. Finished fields aren't computed twice.
    if (field?.kind !== 'computed' || finished.has(key)) return
    if (!field.formula) throw new FormComputeError(`「${field.label}」缺少计算规则`)
    // A key that is still open is met again only when its own formula leads back to it. Without
    // this check the calls would never end.
    if (open.has(key)) throw new FormComputeError(`「${field.label}」存在循环引用`)
    open.add(key)
    const result = resultOf(field.formula, field.label)
    // Takes the place of anything entered under this key, and later formulas read the result from
    // here.
    filled = { ...filled, [key]: result }
    open.delete(key)
    finished.add(key)
  }

  for (const { key } of fields) evaluate(key)
  return filled
}
