import { withSigns } from '#shared/text/ordinarySigns.ts'
import type { Construct, State, Syntax } from './syntax.ts'

const backslash = 92
const [round, square] = [40, 91]

const texCommand = /\\[a-z]{2}/i
/** What stands in words and regular expressions, but hardly in a formula without such a command. */
const otherText = /[\u2e80-\uffff]|[A-Za-z][a-z]{2}|\\[a-z]/

/** Whether brackets behind backslashes hold a formula: those of "\[甲\]", "\(see below\)" and "\(\d+\)" mean themselves. */
const isFormula = (opening: string, text: string) =>
  texCommand.test(text) || (!otherText.test(text) && (opening === '(' ? /\w/ : /[=^]/).test(text))

/** The marks that end a formula which has begun in a block and not ended. */
export function openTexFormula(block: string): string | undefined {
  const from = Math.max(block.lastIndexOf('\\('), block.lastIndexOf('\\['))
  const opening = block[from + 1]!
  const end = opening === '(' ? '\\)' : '\\]'
  const text = block.slice(from + 2)
  return from >= 0 && !text.includes(end) && isFormula(opening, text) ? end : undefined
}

const closing = (bracket: number): Construct => ({
  partial: true,
  tokenize: (effects, ok, nok) => (code) => {
    effects.enter('mathTextSequence')
    effects.consume(code)
    return (code) => {
      if (code !== bracket) return nok(code)
      effects.consume(code)
      effects.exit('mathTextSequence')
      return ok
    }
  },
})

/** "\(x\)" and "\[x\]", as many assistants write their formulas. */
const texFormula: Construct = {
  name: 'texFormula',
  tokenize(effects, ok, nok) {
    const start = this.now()
    let end = closing(0)
    const done: State = (code) => {
      const written = withSigns(this.sliceSerialize({ start, end: this.now() }))
      effects.exit('mathText')
      return isFormula(written[1]!, written.slice(2, -2)) ? ok(code) : nok(code)
    }
    const between: State = (code) => {
      if (code === null) return nok(code)
      if (code === backslash) return effects.attempt(end, done, begin)(code)
      if (code >= -2) return begin(code)
      effects.enter('lineEnding')
      effects.consume(code)
      effects.exit('lineEnding')
      return between
    }
    const begin: State = (code) => {
      effects.enter('mathTextData')
      return code === backslash ? command(code) : data(code)
    }
    /** What stands behind a backslash belongs to it: "\\" ends a line, whatever follows. */
    const command: State = (code) => {
      effects.consume(code)
      return (code) => {
        if (code === null || code < -2) return data(code)
        effects.consume(code)
        return data
      }
    }
    const data: State = (code) => {
      if (code !== null && code !== backslash && code >= -2) {
        effects.consume(code)
        return data
      }
      effects.exit('mathTextData')
      return between(code)
    }
    return (code) => {
      effects.enter('mathText')
      effects.enter('mathTextSequence')
      effects.consume(code)
      return (code) => {
        if (code !== round && code !== square) return nok(code)
        end = closing(code === round ? round + 1 : square + 2)
        effects.consume(code)
        effects.exit('mathTextSequence')
        return between
      }
    }
  },
}

export const texFormulas: Syntax = { text: { [backslash]: texFormula } }
