import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

/** An exact number: `units` divided by ten to the power of `scale`. */
export interface DecimalValue {
  units: bigint
  scale: number
}

/** A form's field can't be computed; the message names it and is for the user. */
export class FormComputeError extends Error {}

/** Reads what a user entered, never more than 24 digits before the point. */
export function parseDecimal(value: unknown, maxScale = 6): DecimalValue | undefined {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
  const [, sign, whole, fraction = ''] = /^(-?)(\d{1,24})(?:\.(\d+))?$/.exec(text) ?? []
  if (whole === undefined || fraction.length > maxScale) return undefined
  const units = BigInt(whole + fraction)
  return { units: sign ? -units : units, scale: fraction.length }
}

export const needsNumber = (label: string) =>
  fillPlaceholders(tr('「{label}」需要有效的十进制数字，最多六位小数'), { label })

export function parseDecimalOrThrow(value: unknown, label: string): DecimalValue {
  const decimal = parseDecimal(value)
  if (!decimal) throw new FormComputeError(needsNumber(label))
  return decimal
}

/** The units of both at the larger scale, and that scale. */
export function alignDecimals(a: DecimalValue, b: DecimalValue): [bigint, bigint, number] {
  const scale = Math.max(a.scale, b.scale)
  const unitsOf = (decimal: DecimalValue) => decimal.units * 10n ** BigInt(scale - decimal.scale)
  return [unitsOf(a), unitsOf(b), scale]
}

/** The shortest exact text. */
export function decimalText({ units, scale }: DecimalValue): string {
  const digits = String(units < 0n ? -units : units).padStart(scale + 1, '0')
  const split = digits.length - scale
  const fraction = withoutEnding(digits.slice(split), '0')
  const text = digits.slice(0, split) + (fraction && `.${fraction}`)
  return units < 0n ? `-${text}` : text
}

/** What a form keeps of a result: a number that says exactly the same, or a text for a tiny one. */
export function decimalToValue(decimal: DecimalValue, label: string): number | string {
  const text = decimalText(decimal)
  const number = Number(text)
  const readBack = parseDecimal(number, 128)
  if (readBack && decimalText(readBack) === text) return number
  if (number !== 0 && Math.abs(number) < 1e-6) return text
  throw new FormComputeError(`「${label}」的计算结果超出安全数字范围`)
}

export const isEmptyFormValue = (value: unknown) =>
  value === undefined || value === null || (typeof value === 'string' && isBlank(value))
