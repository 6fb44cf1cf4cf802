type ReadLine =
  | { kind: 'text' | 'closing' }
  /** A bullet or the mark of a quotation may stand before it. */
  | { kind: 'opening'; info: string; isBehindMark: boolean }
  /** The line without what belongs to the quotations and list items around it. */
  | { kind: 'code'; words: string }

/** A quotation, or a list item and how far its text is moved in. */
type Holder = 'quote' | number

/** Lists that lie deeper than this are read as text. */
const mostHolders = 50

const fence = /^( {0,3})(`{3,}|~{3,})(.*)$/s
const quoteMark = /^ {0,3}> ?/
const bullet = /^( {0,3}(?:[-*+]|(\d{1,9})[.)]))(?: {1,4}(?! )| |$)/
const heading = /^ {0,3}(?:#{1,6}(?: |$)|=+ *$)/
const rule = /^ {0,3}(?:(?:\* *){3,}|(?:- *){3,}|(?:_ *){3,})$/

/** Finds the blocks of code in a text whose lines come one after the other, just as Markdown is drawn. */
export class CodeBlocks {
  /** The marks that opened the block in which the last line stands, and the blanks before them. */
  #open: { marks: string; indent: number } | undefined
  /** The quotations and list items around the last line, from outside. */
  readonly #holders: Holder[] = []
  #isInParagraph = false

  next(given: string): ReadLine {
    const line = given.replace(/\r?\n?$/, '')
    let words = widened(line)
    const isBlank = !words.trim()
    const left = this.#holders.findIndex((holder) => {
      const margin = marginOf(holder, words, isBlank)
      words = words.slice(margin)
      return margin === undefined
    })
    const isLeft = left >= 0
    if (this.#open && !isLeft) return this.#readCode(this.#holders.length ? words : line)
    this.#open = undefined
    // A paragraph goes on in lines that aren't moved in as far.
    if (this.#isInParagraph && !isBlank && !beginsBlock(words, !isLeft)) return { kind: 'text' }
    if (isLeft) {
      this.#holders.length = left
      this.#isInParagraph = false
    }
    return this.#readText(words)
  }

  #readCode(line: string): ReadLine {
    const { marks, indent } = this.#open!
    const [, , closing, rest = ''] = fence.exec(line) ?? []
    if (closing?.startsWith(marks) && !rest.trim()) {
      this.#open = undefined
      return { kind: 'closing' }
    }
    return { kind: 'code', words: line.slice(Math.min(indent, line.search(/[^ ]|$/))) }
  }

  #readText(line: string): ReadLine {
    let words = line
    const before = this.#holders.length
    while (this.#holders.length < mostHolders) {
      const holder = holderAt(words, this.#isInParagraph)
      if (!holder) break
      this.#holders.push(holder.kind)
      this.#isInParagraph = false
      words = words.slice(holder.width)
    }
    const opening = openingFence(words)
    if (opening) {
      this.#open = opening
      this.#isInParagraph = false
      return { kind: 'opening', info: opening.info, isBehindMark: this.#holders.length > before }
    }
    const isPlain = words.trim() && !heading.test(words) && !rule.test(words)
    this.#isInParagraph = Boolean(isPlain) && (this.#isInParagraph || !words.startsWith('    '))
    return { kind: 'text' }
  }
}

function openingFence(line: string) {
  const [, indent = '', marks = '', info = ''] = fence.exec(line) ?? []
  // Marks that end in the same line are code within a text.
  if (!marks || (marks.startsWith('`') && info.includes('`'))) return undefined
  return { marks, indent: indent.length, info: info.trim() }
}

function marginOf(holder: Holder, line: string, isBlank: boolean) {
  if (holder === 'quote') return quoteMark.exec(line)?.[0].length
  // An item goes on over empty lines, a quotation doesn't.
  return isBlank || line.startsWith(' '.repeat(holder)) ? holder : undefined
}

/** The quotation or list item that a line begins. */
function holderAt(line: string, isInParagraph: boolean): { kind: Holder; width: number } | undefined {
  const quote = quoteMark.exec(line)?.[0].length
  if (quote) return { kind: 'quote', width: quote }
  const [mark, bare = '', number = '1'] = rule.test(line) ? [] : (bullet.exec(line) ?? [])
  if (mark === undefined) return undefined
  const isEmpty = !line.slice(mark.length).trim()
  // Within a paragraph "2." is a word, and so is a bullet alone.
  if (isInParagraph && (isEmpty || Number(number) !== 1)) return undefined
  const width = isEmpty ? bare.length + 1 : mark.length
  return { kind: width, width }
}

const beginsBlock = (line: string, isInParagraph: boolean) =>
  heading.test(line) ||
  rule.test(line) ||
  openingFence(line) !== undefined ||
  holderAt(line, isInParagraph) !== undefined

/** A tab leads to the next fourth column. */
const widened = (line: string) =>
  line.replace(/[^\t]*\t/gy, (part) => part.slice(0, -1).padEnd(Math.ceil(part.length / 4) * 4))
