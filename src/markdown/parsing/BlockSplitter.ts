import type { RootContent } from 'mdast'
import { closesFence, longestBlock } from './longCode.ts'
import { listPieces } from './longLists.ts'
import { outlineOf } from './parse.ts'

const blocksPerGroup = 12
/** Anything longer than this but code is drawn in several parts. */
const mostLines = 1000

const blank = /^[ \t]*$/
const listItem = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)/
const footnote = /^ {0,3}\[\^[^\]]+\]:/
/** The beginning of a line that may still become a list item. */
const halfListItem = /^ {0,3}(?:[-*+]|\d{1,9}[.)]?)?$/
/** Opens what an empty line doesn't end: code, a formula or markup. */
const mayHold = /`{3}|~{3}|\${2}|^ {0,3}<(?:[!?]|pre|script|style|textarea)/im

const markupEnds: readonly [opening: RegExp, closing: RegExp][] = [
  [/^<!--/, /-->/],
  [/^<\?/, /\?>/],
  [/^<!\[CDATA\[/, /\]\]>/],
  [/^<!/, />/],
  [/^</, /<\/(?:script|pre|style|textarea)>/i],
]

/** A copy of its own: a slice would keep the whole text of its moment in memory. */
const detached = (slice: string) => ` ${slice}`.slice(1)

/**
 * Cuts a growing Markdown text into blocks that can be drawn on their own. What is finished stays the same string in
 * the same group, so that only the end is drawn again.
 */
export class BlockSplitter {
  #text = ''
  /** Everything before it is decided. */
  #lineStart = 0
  #lineEnd = 0
  #blockStart = 0
  /** Where the last line that isn't empty ends. */
  #contentEnd = 0
  #groups: string[][] = []
  #open: string[] = []
  /** Finds the line that ends the code, the formula or the markup in which the text stands. */
  #closes: ((line: string) => boolean) | undefined
  #isCode = false
  /** Further items belong to the block, whatever is empty before them. */
  #isList = false
  #lines = 0
  #afterBlank = false

  /** The last group ends with the block that may still grow. */
  split(given: string): readonly (readonly string[])[] {
    const text = given.includes('\r') ? given.replace(/\r\n?/g, '\n') : given
    if (!text.startsWith(this.#text)) this.#restart()
    this.#text = text
    while (this.#lineStart < text.length) {
      const newline = text.indexOf('\n', this.#lineStart)
      const isEndless = (newline < 0 ? text.length : newline) - this.#lineStart > longestBlock
      this.#lineEnd = isEndless ? this.#lineStart + longestBlock : newline < 0 ? text.length : newline + 1
      const line = text.slice(this.#lineStart, this.#lineEnd).replace('\n', '')
      if (!this.#takeLine(line, isEndless || newline >= 0)) break
      this.#lineStart = this.#lineEnd
      if (this.#isTooLong() && !(this.#isHeldOpen() && this.#isCode)) this.#finishBlock(this.#lineStart)
    }
    const rest = text.slice(this.#blockStart)
    const last = rest.trim() ? [...this.#open, rest] : [...this.#open]
    return last.length ? [...this.#groups, last] : this.#groups
  }

  #restart() {
    this.#lineStart = this.#blockStart = 0
    this.#groups = []
    this.#open = []
    this.#startBlock()
  }

  #startBlock() {
    this.#closes = undefined
    this.#isCode = this.#isList = this.#afterBlank = false
    this.#lines = 0
  }

  /** Whether the line is settled; one without an end stays open, but may already end the block before it. */
  #takeLine(line: string, isWhole: boolean): boolean {
    if (this.#closes) {
      if (!isWhole) return false
      this.#contentEnd = this.#lineEnd
      if (this.#closes(line)) this.#finishBlock(this.#lineEnd)
      return true
    }
    if (blank.test(line)) {
      if (isWhole && this.#lines) this.#afterBlank = true
      else if (isWhole) this.#blockStart = this.#lineEnd
      return isWhole
    }
    if (this.#afterBlank) {
      if (!isWhole && this.#isList && halfListItem.test(line)) return false
      this.#afterBlank = false
      if (this.#mayBeginBlock(line)) {
        if (this.#isHeldOpen()) return this.#takeLine(line, isWhole)
        this.#finishBlock(this.#lineStart)
      }
    }
    if (!isWhole) return false
    this.#contentEnd = this.#lineEnd
    this.#lines++
    this.#isList ||= listItem.test(line) || footnote.test(line)
    return true
  }

  #isTooLong = () =>
    !this.#isCode && (this.#lines >= mostLines || this.#lineStart - this.#blockStart >= longestBlock)

  /** After an empty line, only indented lines and further items can belong to a list. */
  #mayBeginBlock = (line: string) => !/^[ \t]/.test(line) && !(this.#isList && listItem.test(line))

  /** Asks the parser where a pattern can't tell: a fence may stand in a list, or in other code. */
  #isHeldOpen() {
    const block = this.#text.slice(this.#blockStart, this.#lineStart)
    if (!mayHold.test(block)) return false
    const source = listPieces(block).at(-1)!
    const probe = '\n\nx'
    const last = outlineOf(source + probe).children.at(-1)!
    if (last.type === 'paragraph') return false
    this.#closes = endOf(last, source)
    this.#isCode = last.type === 'code'
    return true
  }

  #finishBlock(end: number) {
    this.#open.push(detached(this.#text.slice(this.#blockStart, this.#contentEnd)))
    this.#blockStart = end
    this.#startBlock()
    if (this.#open.length < blocksPerGroup) return
    this.#groups.push(this.#open)
    this.#open = []
  }
}

function endOf(block: RootContent, source: string): (line: string) => boolean {
  const opening = source.slice(block.position!.start.offset).trimStart()
  const fence = /^(?:`+|~+|\$+)/.exec(opening)?.[0]
  if (fence?.startsWith('$')) return (line) => line.trimEnd().endsWith('$$')
  if (fence) return (line) => closesFence(line, fence)
  const [, end] = markupEnds.find(([start]) => start.test(opening))!
  return (line) => end.test(line)
}
