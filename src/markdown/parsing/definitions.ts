/*
 * Lets a definition count only when its address looks like one. The syntax's own definition is
 * switched off by name, and a construct in its place first looks ahead at the address, then hands
 * over to a copy of the original.
 */
import { withSigns } from '#shared/text/ordinarySigns.ts'
import type { Code, Construct, State, Syntax, Tokenizer } from './syntax.ts'

const bracket = 91

/**
 * An empty address, "#" and "<>" pass, but "#part" doesn't, because the end must follow the sign.
 */
const leadsSomewhere = /^<?(?:[a-z][\w+.-]*:\/\/|mailto:|[a-z]:[\\/]|\.{0,2}\/|#?$|>)/i

/** "[备注]: 周五前交" defines no link, with which nobody would see it. */
const targets: Construct = {
  tokenize(effects, ok, nok) {
    const known = [this.parser.constructs.contentInitial[bracket]].flat()
    const definition = known.find((construct) => construct?.name === 'definition')!
    // The copy needs another name: micromark skips constructs by name, so under "definition" it
    // would be disabled as well.
    return effects.check(
      { tokenize: readTarget, partial: true },
      effects.attempt({ ...definition, name: 'target' }, ok, nok),
      nok,
    )
  },
}

/** Reads to the end of the address behind the name. */
const readTarget: Tokenizer = (effects, ok, nok) => {
  let label = ''
  let target = ''
  const read: State = (code: Code) => {
    const isBlank = code === null || code < 0 || code === 32
    if (code === null || (isBlank && target)) {
      effects.exit('data')
      return leadsSomewhere.test(withSigns(target)) ? ok(code) : nok(code)
    }
    effects.consume(code)
    // The label keeps the last two characters until they are "]:". For "[x]: /a" it goes through
    // "[x" and "x]" to "]:", and from then on the target gathers "/a".
    if (label !== ']:') label = label.slice(-1) + String.fromCharCode(code)
    else if (!isBlank) target += String.fromCharCode(code)
    return read
  }
  return (code) => {
    effects.enter('data')
    return read(code)
  }
}

export const definitions: Syntax = {
  contentInitial: { [bracket]: targets },
  disable: { null: ['definition'] },
}
