import { withSigns } from '#shared/text/ordinarySigns.ts'
import type { Code, State, Syntax, Tokenizer } from './syntax.ts'

export const dollar = 36

/** What words have none of, and nearly every formula. */
const mathSign = /[=\\^_+<>]/
const areWords = (text: string) => /[\u2e80-\uffff]/.test(text) && !mathSign.test(text)

/** Whether "$$" tells how dear something is: "饭店（$$）、酒店（$$）", "Luigi ($$), Mario ($$)". */
const isPriceLevel = (after: string) => areWords(after) || /^[),.:;）、，。：；]/.test(after)

/** The marks of a formula between "$$" that has begun in a block and not ended. */
export function openFormula(block: string): string | undefined {
  const pieces = block.replace(/`[^`]*`/g, '').split(/(\${2,})/)
  for (let at = 1; at < pieces.length; at += 2) {
    const end = pieces.indexOf(pieces[at]!, at + 2)
    if (end < 0) {
      const words = pieces.slice(at + 1).join('')
      const isBelow = /(?:^|\n)[ \t>]*$/.test(pieces[at - 1]!) && /^[ \t]*\n/.test(words)
      if (isBelow || (mathSign.test(words) && !isPriceLevel(words) && !/\n[ \t]*\n/.test(words)))
        return pieces[at]
    } else at = end
  }
  return undefined
}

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
  if ((/^(?:[A-Z_]{2}|\{)/.test(after) && !formula.startsWith('\\')) || formula.startsWith('/')) return false
  if (/^[A-Z]{1,3}$/.test(formula) && /^\d/.test(after)) return false
  if (/[-+*/=<>,;:@&|([!]$/.test(formula) && /^[\w(]/.test(after)) return false
  if (areWords(formula)) return false
  const isPrice = /^\s?\d/.test(after) || (/[\u2e80-\uffff]/.test(formula) && /^[a-z\\]/i.test(after))
  return !(isPrice && /^\s?\d/.test(formula))
}

/** Leaves such dollars as they are written. */
export const prices: Syntax = {
  text: {
    [dollar]: {
      previous: (code) => code !== dollar,
      tokenize(effects, ok, nok) {
        const before = String.fromCharCode(this.previous ?? 0)
        let marks = 0
        const read: State = (code) => {
          if (code !== dollar) {
            effects.exit('data')
            return effects.check({ tokenize: readPrice(before, marks), partial: true }, ok, nok)(code)
          }
          effects.consume(code)
          marks++
          return read
        }
        return (code) => {
          effects.enter('data')
          return read(code)
        }
      },
    },
  },
}

/** Reads no farther than two characters behind the next dollar. */
const readPrice = (before: string, marks: number): Tokenizer =>
  function (effects, ok, nok) {
    let left = Number.POSITIVE_INFINITY
    const read: State = (code: Code) => {
      if (left && code !== null) {
        effects.consume(code)
        left = code === dollar && left > 2 ? 2 : left - 1
        return read
      }
      const text = withSigns(this.sliceSerialize(effects.exit('data')))
      const end = text.indexOf('$')
      if (end < 0) return nok(code)
      const formula = text.slice(0, end)
      const isPrice = marks > 1 ? isPriceLevel(formula) : !isFormula(before, formula, text.slice(end + 1))
      return isPrice ? ok(code) : nok(code)
    }
    return (code) => {
      if (code === null) return nok(code)
      effects.enter('data')
      return read(code)
    }
  }
