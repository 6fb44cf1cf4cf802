import type { FormField } from '../approvalTypes.ts'

type Values = Record<string, unknown>

const digits = '零壹贰叁肆伍陆柒捌玖'
const minuteMs = 60_000

/** Below ten thousand yuan whole thousands, hundreds and so on; enough for what is filed here. */
function capitals(amount: number) {
  const [whole, fraction] = Math.abs(amount).toFixed(2).split('.') as [string, string]
  const places = ['', '拾', '佰', '仟', '万', '拾', '佰', '仟']
  const text = [...whole]
    .map((digit, at) => (digit === '0' ? '零' : digits[Number(digit)]! + places[whole.length - 1 - at]))
    .join('')
    .replace(/零+/g, '零')
    .replace(/零$/, '')
  const [jiao, fen] = [...fraction].map(Number) as [number, number]
  const tail = jiao || fen ? `${jiao ? `${digits[jiao]}角` : '零'}${fen ? `${digits[fen]}分` : ''}` : '整'
  return `人民币${amount < 0 ? '负' : ''}${text || '零'}元${tail}`
}

const exact = (value: number) => Math.round(value * 1e6) / 1e6

function result(formula: Record<string, unknown>, values: Values) {
  const numberOf = (key: unknown) => Number(values[String(key)] || 0)
  switch (formula.op) {
    case 'sum': {
      const sources = formula.sources as string[]
      const rows = formula.group ? (values[String(formula.group)] as Values[]) : [values]
      const cells = rows.flatMap((row) => sources.map((key) => Number(row[key] || 0)))
      return exact(cells.reduce((sum, cell) => sum + cell, 0))
    }
    case 'product':
      return exact(numberOf(formula.left) * numberOf(formula.right))
    case 'amount_uppercase':
      return capitals(numberOf(formula.source))
    case 'duration_minutes': {
      const [start, end] = [formula.start, formula.end].map((key) => Date.parse(String(values[String(key)])))
      return Math.round((end! - start!) / minuteMs)
    }
  }
}

/** The relay computes for itself what phones only show. */
export function withComputed(fields: readonly FormField[], values: Values): Values {
  const filled = { ...values }
  for (const { fields: children = [], key, kind } of fields)
    if (kind === 'group') filled[key] = (values[key] as Values[]).map((row) => withComputed(children, row))
  for (const { formula, key, kind } of fields)
    if (kind === 'computed' && formula) filled[key] = result(formula, filled)
  return filled
}
