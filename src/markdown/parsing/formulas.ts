/*
 * Reads block formulas in place of the construct that micromark-extension-math brings, but with
 * its token names, so that handlers written for those still fit. An opening fence leads to a loop
 * over lines, each of which either closes the formula or becomes one of its values. A formula that
 * would start inside a paragraph is first checked against the words above it.
 */
import { withSigns } from '#shared/text/ordinarySigns.ts'
import { dollar, openFormula } from './prices.ts'
import type { Code, Construct, State, Syntax } from './syntax.ts'

/**
 * In micromark the codes -5, -4 and -3 are line ends, -2 and -1 come from a tab, and null is the
 * end of the input.
 */
const isLineEnd = (code: Code) => code === null || (code < -2 && code > -6)
const isBlank = (code: Code) => code === 32 || code === -1 || code === -2

/** Two dollars or more, with nothing behind them in their line. */
const fence: Construct = {
  partial: true,
  tokenize(effects, ok, nok) {
    let found = 0
    const blanks: State = (code) => {
      if (!isBlank(code)) {
        effects.exit('mathFlowFence')
        return isLineEnd(code) ? ok(code) : nok(code)
      }
      effects.consume(code)
      return blanks
    }
    const dollars: State = (code) => {
      // Blanks are let through only before the first dollar; after the last one the other state
      // takes over. "$" fails for want of a second, "$$ x" because of the word behind it.
      if (code === dollar) found++
      else if (found || !isBlank(code)) return found < 2 ? nok(code) : blanks(code)
      effects.consume(code)
      return dollars
    }
    return (code) => {
      effects.enter('mathFlowFence')
      return dollars(code)
    }
  },
}

const nextLine: Construct = {
  partial: true,
  tokenize(effects, ok, nok) {
    return (code) => {
      if (code === null) return nok(code)
      effects.enter('lineEnding')
      effects.consume(code)
      effects.exit('lineEnding')
      // A lazy line lacks the marks of its container, such as the ">" of a quote, so it can't
      // belong to a formula inside.
      return (code) => (this.parser.lazy[this.now().line] ? nok(code) : ok(code))
    }
  },
}

/**
 * A formula below a line of "$$", which "$$：50 到 100 元" is none. It ends with another, or with the first line that
 * has the marks behind its words.
 */
const formula: Construct = {
  name: 'formula',
  concrete: true,
  tokenize(effects, ok, nok) {
    const start = this.now()
    /** Whether the line ends a formula that has begun among the words above it. */
    const isEnd = () => {
      // Takes everything from the start of the paragraph to this fence. If a formula is still open
      // in it, this fence is its end and must not begin a new one.
      const [, words] =
        this.events.findLast(([kind, { type }]) => kind === 'enter' && type === 'content') ?? []
      return words && openFormula(withSigns(this.sliceSerialize({ start: words.start, end: start })))
    }
    const done: State = (code) => {
      effects.exit('mathFlow')
      return ok(code)
    }
    // When no line follows, the formula just ends, so one that is never closed reaches to the end
    // of its container or of the text.
    const lineEnd: State = (code) =>
      effects.attempt(nextLine, effects.attempt(fence, done, lineStart), done)(code)
    const lineStart: State = (code) => {
      if (isLineEnd(code)) return lineEnd(code)
      effects.enter('mathFlowValue')
      return words(code)
    }
    const wordsEnd =
      (next: State): State =>
      (code) => {
        effects.exit('mathFlowValue')
        return next(code)
      }
    let marks = 0
    const dollars: State = (code) => {
      // Two or more dollars with words behind them make the whole formula fail, and the text is
      // read as something else. A single one, as in "a$b", is part of the words.
      if (code !== dollar) return marks > 1 ? nok(code) : words(code)
      effects.consume(code)
      marks++
      return dollars
    }
    const words: State = (code) => {
      marks = 0
      if (isLineEnd(code)) return wordsEnd(lineEnd)(code)
      // Looks ahead before anything is consumed, because the value has to be closed in front of
      // the fence. In "y$$" the value is "y".
      if (code === dollar)
        return effects.check(fence, wordsEnd(effects.attempt(fence, done, nok)), dollars)(code)
      effects.consume(code)
      return words
    }
    return (code) => {
      effects.enter('mathFlow')
      // While a paragraph is being interrupted only the answer counts, so the opening fence is
      // enough and the lines below aren't read yet.
      return effects.attempt(
        fence,
        (code) => (this.interrupt ? (isEnd() ? nok(code) : ok(code)) : lineEnd(code)),
        nok,
      )(code)
    }
  },
}

export const formulas: Syntax = { flow: { [dollar]: formula }, disable: { null: ['mathFlow'] } }
