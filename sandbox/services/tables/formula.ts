/**
 * The value of a formula such as "{单价} * ({数量} + 1)"; nothing when it has none. `cellOf` gives nothing for an empty
 * cell, which counts as 0, and NaN where there is no such column.
 */
export function evaluate(expression: string, cellOf: (column: string) => unknown): number | undefined {
  const tokens = expression.match(/\{[^}]*\}|\d+(\.\d+)?|[-+*/()]|\S/g) ?? []
  let at = 0
  const next = (...wanted: string[]) => (wanted.includes(tokens[at] ?? '') ? tokens[at++] : undefined)

  const factor = (): number => {
    if (next('-')) return -factor()
    if (next('(')) {
      const value = sum()
      return next(')') ? value : Number.NaN
    }
    const token = tokens[at++] ?? ''
    return token.startsWith('{') ? Number(cellOf(token.slice(1, -1).trim()) ?? 0) : Number(token || 'none')
  }
  const product = (): number => {
    let value = factor()
    for (let sign = next('*', '/'); sign; sign = next('*', '/'))
      value = sign === '*' ? value * factor() : value / factor()
    return value
  }
  const sum = (): number => {
    let value = product()
    for (let sign = next('+', '-'); sign; sign = next('+', '-'))
      value = sign === '+' ? value + product() : value - product()
    return value
  }
  const value = sum()
  return at === tokens.length && Number.isFinite(value) ? Number(value.toPrecision(12)) : undefined
}

/** The same formula after a column got another name. */
export const renamedIn = (expression: string, before: string, name: string) =>
  expression.replace(/\{([^}]*)\}/g, (whole, column: string) =>
    column.trim() === before ? `{${name}}` : whole,
  )
