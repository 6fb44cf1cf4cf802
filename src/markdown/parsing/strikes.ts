/*
 * Wraps the usual strikethrough construct: that one reads the tildes, then their token may also
 * open before a currency sign or opening quote and close after a percent sign or closing quote.
 */
import type { Construct, Syntax } from './syntax.ts'

const tilde = 126
const opening = /[\p{Sc}\p{Pi}]/u
const closing = /[%\p{Pf}]/u

declare module 'micromark-util-types' {
  interface Token {
    _open?: boolean
    _close?: boolean
  }
}

/** Within Chinese words "原价~~¥15~~" and "~~“旧”~~的" are struck out as well. */
const strikethrough: Construct = {
  name: 'strikethroughInWord',
  tokenize(effects, ok, nok) {
    const known = [this.parser.constructs.text[tilde]].flat()
    // The wrapper stands in the same list under another name, so it can't find itself.
    const usual = known.find((construct) => construct?.name === 'strikethrough')!
    const before = String.fromCharCode(this.previous ?? 0)
    return effects.attempt(
      usual,
      (code) => {
        const [, marks] = this.events.at(-1)!
        const after = String.fromCharCode(code ?? 0)
        // Flags are only added: in "原价~~¥15" the "¥" lets the marks open.
        marks._open ||= opening.test(after)
        marks._close ||= closing.test(before)
        return ok(code)
      },
      nok,
    )
  },
}

export const strikes: Syntax = { text: { [tilde]: strikethrough } }
