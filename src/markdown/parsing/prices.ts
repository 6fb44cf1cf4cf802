import type { combineExtensions } from 'micromark-util-combine-extensions'

type Syntax = Parameters<typeof combineExtensions>[0][number]
type Construct = Exclude<NonNullable<NonNullable<Syntax['text']>[number]>, unknown[]>
type Tokenizer = Construct['tokenize']
type Code = number | null

const dollar = 36
const isDigit = (code: Code) => code !== null && code >= 48 && code <= 57
const beginsFormula = (code: Code) => code !== null && code > 0 && /[a-z\\]/i.test(String.fromCharCode(code))

/** "$5 到 $10" are two prices: a dollar before a number opens no formula when the next one belongs to what follows it. */
export const prices: Syntax = {
  text: {
    [dollar]: {
      tokenize(effects, ok, nok) {
        return (code) => {
          effects.enter('data')
          effects.consume(code)
          effects.exit('data')
          return effects.check({ tokenize: readAmount, partial: true }, ok, nok)
        }
      },
    },
  },
}

const readAmount: Tokenizer = (effects, ok, nok) => {
  let isAfterBlank = false
  let hasChinese = false
  const inside = (code: Code): ReturnType<typeof ok> => {
    if (code === null) {
      effects.exit('data')
      return nok(code)
    }
    effects.consume(code)
    if (code === dollar) return behind
    isAfterBlank = code < 0 || code === 32
    hasChinese ||= code > 0x2e80
    return inside
  }
  const behind = (code: Code) => {
    effects.exit('data')
    const isOutside = isDigit(code) || ((isAfterBlank || hasChinese) && beginsFormula(code))
    return isOutside ? ok(code) : nok(code)
  }
  return (code) => {
    if (!isDigit(code)) return nok(code)
    effects.enter('data')
    return inside(code)
  }
}
