import type { Code, State, Syntax, Tokenizer } from './syntax.ts'

const dollar = 36

/**
 * Whether a dollar opens a formula that ends with the next one. "100$/月，1000$/年" and "$5 到 $10" are prices, the
 * dollars of "$HOME:$PATH", "$i<$n", "${name}" and "Sheet2!$A$1" belong to names, "US$/HK$" are currencies, and in
 * "单价（$）、总价（$）" only words stand between them. `before` is the character in front of the first dollar, `after`
 * what follows the second.
 */
export function isFormula(before: string, formula: string, after: string): boolean {
  if (/\d/.test(before) && !/^[\\^]/.test(formula)) return false
  if (/[a-z]/i.test(before) && !/^[\\^_]/.test(formula) && /^\w/.test(after)) return false
  if (/\s$/.test(formula) && !/^[\s\\]/.test(formula)) return false
  if (/^(?:[A-Z_]{2}|\{)/.test(after) || formula.startsWith('/')) return false
  if (/^[A-Z]{1,3}$/.test(formula) && /^\d/.test(after)) return false
  if (/[-+*/=<>,;:@&|([!]$/.test(formula) && /^[\w(]/.test(after)) return false
  if (/[\u2e80-\uffff]/.test(formula) && !/[=\\^_+<>]/.test(formula)) return false
  const isPrice = /^\s?\d/.test(after) || (/[\u2e80-\uffff]/.test(formula) && /^[a-z\\]/i.test(after))
  return !(isPrice && /^\s?\d/.test(formula))
}

/** Leaves such dollars as they are written. */
export const prices: Syntax = {
  text: {
    [dollar]: {
      tokenize(effects, ok, nok) {
        const price = { tokenize: readPrice(String.fromCharCode(this.previous ?? 0)), partial: true }
        return (code) => {
          effects.enter('data')
          effects.consume(code)
          effects.exit('data')
          return effects.check(price, ok, nok)
        }
      },
    },
  },
}

/** Reads no farther than two characters behind the next dollar. */
const readPrice = (before: string): Tokenizer =>
  function (effects, ok, nok) {
    let left = Number.POSITIVE_INFINITY
    const read: State = (code: Code) => {
      if (left && code !== null) {
        effects.consume(code)
        left = code === dollar && left > 2 ? 2 : left - 1
        return read
      }
      const text = this.sliceSerialize(effects.exit('data'))
      const end = text.indexOf('$')
      return end < 0 || isFormula(before, text.slice(0, end), text.slice(end + 1)) ? nok(code) : ok(code)
    }
    return (code) => {
      if (code === dollar || code === null) return nok(code)
      effects.enter('data')
      return read(code)
    }
  }
