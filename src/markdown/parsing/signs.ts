/*
 * Adds constructs that claim certain signs before the usual Markdown ones do. Runs of stars and
 * double backslashes are read as plain data when the helpers take them for ordinary writing; if
 * not, nok gives the characters back for the usual reading. Definitions must first pass a check of
 * their target, and the built-in construct is switched off by name so that it doesn't read them
 * without that check.
 */
import { areOrdinaryStars, beginsShare } from '#shared/text/ordinarySigns.ts'
import type { Code, Construct, State, Syntax, Tokenizer } from './syntax.ts'

const star = 42
const bracket = 91
const backslash = 92

const characterOf = (code: Code) => (code !== null && code > 0 ? String.fromCharCode(code) : '')

const stars: Construct = {
  tokenize(effects, ok, nok) {
    const { start } = (this.events.at(-3) ?? this.events.at(-1))?.[1] ?? { start: this.now() }
    const before = this.sliceSerialize({ start, end: this.now() })
    let length = 0
    const run: State = (code: Code) => {
      if (code === star) {
        effects.consume(code)
        length++
        return run
      }
      effects.exit('data')
      return areOrdinaryStars(before, length, characterOf(code)) ? ok(code) : nok(code)
    }
    return (code) => {
      effects.enter('data')
      return run(code)
    }
  },
}

const shares: Construct = {
  tokenize(effects, ok, nok) {
    const before = characterOf(this.previous)
    let length = 0
    const run: State = (code: Code) => {
      if (code === backslash && length < 2) {
        effects.consume(code)
        length++
        return run
      }
      effects.exit('data')
      return length === 2 && beginsShare(before, characterOf(code)) ? ok(code) : nok(code)
    }
    return (code) => {
      effects.enter('data')
      return run(code)
    }
  },
}

/**
 * A bare word like "周五前交" fails, "/tmp/b.pdf" and "C:\tmp" pass, and so does an empty target,
 * which is left to the definition construct to judge.
 */
const leadsSomewhere = /^<?(?:[a-z][\w+.-]*:\/\/|mailto:|[a-z]:[\\/]|\.{0,2}\/|#?$|>)/i

/** "[备注]: 周五前交" defines no link, with which nobody would see it. */
const targets: Construct = {
  tokenize(effects, ok, nok) {
    const known = [this.parser.constructs.contentInitial[bracket]].flat()
    const definition = known.find((construct) => construct?.name === 'definition')!
    // check only looks ahead and goes back, so the attempt reads the definition from its bracket
    // again. The copy needs a new name, because constructs are disabled by name.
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
      return leadsSomewhere.test(target) ? ok(code) : nok(code)
    }
    effects.consume(code)
    // Keeps the last two characters until they are "]:"; blanks and line ends before the address
    // are then skipped.
    if (label !== ']:') label = label.slice(-1) + String.fromCharCode(code)
    else if (!isBlank) target += String.fromCharCode(code)
    return read
  }
  return (code) => {
    effects.enter('data')
    return read(code)
  }
}

/** What people write and no mark of Markdown stands for. */
export const signs: Syntax = {
  text: { [star]: stars, [backslash]: shares },
  contentInitial: { [bracket]: targets },
  disable: { null: ['definition'] },
}
