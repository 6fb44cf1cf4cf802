/**
 * Keeps a text with a caret and changes it as keys are pressed or text is inserted. The text is
 * held as two lists of graphemes, before and after the caret, so that a step or a deletion takes
 * one whole visible letter. Key codes become characters through letterOf and this table, whose
 * entries hold the plain character first and the shifted one second.
 */
const plain: Record<string, string> = {
  Space: '  ',
  Enter: '\n\n',
  NumpadEnter: '\n\n',
  Minus: '-_',
  Equal: '=+',
  BracketLeft: '[{',
  BracketRight: ']}',
  Backslash: '\\|',
  Semicolon: ';:',
  Quote: `'"`,
  Backquote: '`~',
  Comma: ',<',
  Period: '.>',
  Slash: '/?',
  NumpadAdd: '++',
  NumpadSubtract: '--',
  NumpadMultiply: '**',
  NumpadDivide: '//',
  NumpadDecimal: '..',
}
const aboveDigits = ')!@#$%^&*('

/** What a key writes, with the Shift key or without it. */
function letterOf(code: string, isShifted: boolean) {
  // Digit4 splits into Digit and 4, which writes 4 or, shifted, $. Enter doesn't match and is
  // looked up in the table; a code found nowhere gives undefined, and press then inserts nothing.
  const [, kind, last = ''] = /^(Key|Digit|Numpad)(.)$/.exec(code) ?? []
  if (kind === 'Key') return isShifted ? last : last.toLowerCase()
  if (kind === 'Digit') return isShifted ? aboveDigits[Number(last)] : last
  return kind ? last : plain[code]?.[isShifted ? 1 : 0]
}

const segments = new Intl.Segmenter('zh', { granularity: 'grapheme' })
const lettersOf = (text: string) => Array.from(segments.segment(text), ({ segment }) => segment)

/** A page to write on, with a caret. */
export class Notes {
  #before: string[] = []
  #after: string[] = []

  get before() {
    return this.#before.join('')
  }

  get text() {
    return [...this.#before, ...this.#after].join('')
  }

  insert(text: string) {
    // The whole part before the caret is split anew, since a combining mark that arrives alone
    // joins the letter in front of it.
    this.#before = lettersOf(this.before + text)
  }

  press(code: string, isShifted: boolean) {
    const all = [...this.#before, ...this.#after]
    const { length } = this.#before
    const goTo = (place: number) => {
      // Without the lower bound, a step left from the start would give -1, which slice counts from
      // the end. Past the end slice stops by itself.
      this.#before = all.slice(0, Math.max(0, place))
      this.#after = all.slice(Math.max(0, place))
    }
    if (code === 'Backspace') this.#before.pop()
    else if (code === 'Delete') this.#after.shift()
    else if (code === 'ArrowLeft') goTo(length - 1)
    else if (code === 'ArrowRight') goTo(length + 1)
    else if (code === 'Home') goTo(0)
    else if (code === 'End') goTo(all.length)
    else this.insert(letterOf(code, isShifted) ?? '')
  }
}
