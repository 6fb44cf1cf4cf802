/*
 * Works out the computed fields of a form: sums, products, amounts in Chinese capitals and
 * durations. `withComputed` fills the rows of groups first, then reads the fields one after
 * another; a formula reads what it needs through the same `read`, so results may build on each
 * other in whatever order the fields stand. Money goes through whole fen, and times are handled as
 * if they were UTC.
 */
import type { FormField } from '../approvalTypes.ts'

type Values = Record<string, unknown>

const digits = '零壹贰叁肆伍陆柒捌玖'
const [minuteMs, dayMs] = [60_000, 86_400_000]

/**
 * Rounding removes binary noise: 0.29 * 100 is 28.999999999999996 and becomes 29. Null counts as
 * 0, undefined gives NaN.
 */
export const fenOf = (yuan: unknown) => Math.round(Number(yuan) * 100)

/** Whole yuan, in groups of four digits. A zero is written once, before the digit that follows it. */
function wholeInCapitals(yuan: string) {
  let text = ''
  let hasGap = false
  let isGroupEmpty = true
  for (const [at, digit] of [...yuan].entries()) {
    const place = yuan.length - 1 - at
    if (digit === '0') hasGap = true
    else {
      // For 20005 the three zeros leave one gap, so the 5 adds 零伍 to 贰万.
      text += (hasGap && text ? '零' : '') + digits[Number(digit)] + ['', '拾', '佰', '仟'][place % 4]
      hasGap = isGroupEmpty = false
    }
    if (place % 4 > 0) continue
    if (!isGroupEmpty) {
      text += ['', '万', '亿', '万亿'][place / 4]
      // Zeros at the end of a group are not spoken: 10005000 is 壹仟万伍仟. An empty group keeps its
      // gap for the next digit.
      hasGap = false
    }
    isGroupEmpty = true
  }
  return text || '零'
}

function capitals(amount: unknown) {
  const all = fenOf(amount)
  const [yuan, jiao, fen] = [
    Math.trunc(Math.abs(all) / 100),
    Math.trunc(Math.abs(all) / 10) % 10,
    Math.abs(all) % 10,
  ]
  // Without jiao, a 零 goes before the fen: .01 ends in 零壹分.
  const tail = jiao || fen ? `${jiao ? `${digits[jiao]}角` : '零'}${fen ? `${digits[fen]}分` : ''}` : '整'
  return `人民币${all < 0 ? '负' : ''}${wholeInCapitals(String(yuan))}元${tail}`
}

/** By the clock on the wall, which China never changes. */
const wallTime = (written: unknown) => Date.parse(`${String(written).padEnd(16, 'T00:00')}Z`)

/** Without what falls into the daily break. */
function minutesBetween(start: number, end: number, { breakEnd, breakStart }: Values) {
  const clock = (time: unknown) => wallTime(`1970-01-01T${time}`)
  let length = end - start
  if (breakStart && breakEnd && breakStart !== breakEnd) {
    const [from, to] = [clock(breakStart), clock(breakEnd)]
    // A break from 22:00 to 06:00 gives -16 hours, plus a day makes 8.
    const restMs = to - from + (to < from ? dayMs : 0)
    // Starts a day early, for a break that began the evening before and runs past midnight.
    for (let day = Math.floor(start / dayMs) * dayMs - dayMs; day < end; day += dayMs)
      length -= Math.max(0, Math.min(end, day + from + restMs) - Math.max(start, day + from))
  }
  return length / minuteMs
}

const exact = (value: number) => Math.round(value * 1e6) / 1e6
const isEmpty = (value: unknown) => value === undefined || value === null || String(value).trim() === ''

/** Empty as long as what it needs is. */
function result(formula: Values, read: (key: unknown) => unknown) {
  const [left, right] = [formula.left, formula.right].map(read)
  const [start, end] = [formula.start, formula.end].map((key) => wallTime(read(key)))
  const source = read(formula.source)
  switch (formula.op) {
    case 'sum': {
      const sources = formula.sources as string[]
      const rows = formula.group ? (read(formula.group) as Values[]) : undefined
      const cells = rows ? rows.flatMap((row) => sources.map((key) => row[key])) : sources.map(read)
      // A group without rows sums to 0, while loose fields that are all blank give an empty
      // result.
      return !rows && cells.every(isEmpty)
        ? ''
        : exact(cells.reduce<number>((sum, cell) => sum + Number(cell || 0), 0))
    }
    case 'product':
      return isEmpty(left) || isEmpty(right) ? '' : exact(Number(left) * Number(right))
    case 'amount_uppercase':
      return isEmpty(source) ? '' : capitals(source)
    case 'duration_minutes':
      // A missing or unreadable time is NaN, which fails this comparison too.
      return end! > start! ? minutesBetween(start!, end!, formula) : ''
  }
}

/** The relay computes for itself what phones only show. */
export function withComputed(fields: readonly FormField[], values: Values): Values {
  const filled = { ...values }
  for (const { fields: children = [], key, kind } of fields)
    if (kind === 'group') filled[key] = (values[key] as Values[]).map((row) => withComputed(children, row))
  const read = (key: unknown) => {
    const field = fields.find((candidate) => candidate.key === key)
    if (field?.kind === 'computed' && field.formula && !(field.key in filled)) {
      // Set before computing, so that a formula that leads back to itself finds an empty value
      // instead of recursing forever.
      filled[field.key] = ''
      filled[field.key] = result(field.formula, read)
    }
    return field && filled[field.key]
  }
  for (const { key } of fields) read(key)
  return filled
}
