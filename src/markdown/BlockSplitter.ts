const blocksPerGroup = 12

const fence = /^\s*(`{3,}(?=[^`]*$)|~{3,})\s*(.*)$/
const mathFence = /^\s*(\${2,})\s*$/
const listItem = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?:\s|$)/
const footnote = /^ {0,3}\[\^[^\]]+\]:/
/** The beginning of a line that may still become a list item. */
const halfListItem = /^ {0,3}(?:[-*+]|\d{1,9}[.)]?)?$/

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
  #blockStart = 0
  #groups: string[][] = []
  #open: string[] = []
  /** The mark that ends the code or the formula in which the line stands. */
  #closing: string | undefined
  /** Indented lines and further items belong to the block, whatever is empty before them. */
  #isList = false
  #isIndentedCode = false
  #hasContent = false
  #afterBlank = false

  /** The last group ends with the block that may still grow. */
  split(text: string): readonly (readonly string[])[] {
    if (!text.startsWith(this.#text)) this.#restart()
    this.#text = text
    while (this.#lineStart < text.length) {
      const end = text.indexOf('\n', this.#lineStart)
      if (!this.#takeLine(text.slice(this.#lineStart, end < 0 ? undefined : end), end >= 0)) break
      this.#lineStart = end + 1
    }
    const rest = text.slice(this.#blockStart)
    const last = rest.trim() ? [...this.#open, rest] : [...this.#open]
    return last.length ? [...this.#groups, last] : this.#groups
  }

  #restart() {
    this.#lineStart = this.#blockStart = 0
    this.#groups = []
    this.#open = []
    this.#closing = undefined
    this.#startBlock()
  }

  #startBlock() {
    this.#isList = this.#isIndentedCode = this.#hasContent = this.#afterBlank = false
  }

  /** Whether the line is settled; one without an end stays open, but may already end the block before it. */
  #takeLine(line: string, isWhole: boolean): boolean {
    if (this.#closing) {
      if (isWhole && this.#closes(line)) this.#closing = undefined
      return isWhole
    }
    const isBlank = line.trim() === ''
    if (isBlank) {
      if (isWhole && this.#hasContent) {
        if (this.#isList || this.#isIndentedCode) this.#afterBlank = true
        else this.#finishBlock(this.#lineStart + line.length + 1)
      }
      return isWhole
    }
    if (this.#afterBlank) {
      if (!isWhole && this.#isList && halfListItem.test(line)) return false
      if (!this.#continues(line)) this.#finishBlock(this.#lineStart)
      this.#afterBlank = false
    }
    if (!isWhole) return false
    this.#hasContent = true
    this.#closing = fence.exec(line)?.[1] ?? mathFence.exec(line)?.[1]
    this.#isList ||= listItem.test(line) || footnote.test(line)
    this.#isIndentedCode = /^(?: {4}|\t)/.test(line)
    return true
  }

  #closes(line: string) {
    const run = line.trim()
    const mark = this.#closing![0]!
    return run.length >= this.#closing!.length && run === mark.repeat(run.length)
  }

  #continues(line: string) {
    return this.#isList ? /^(?: {2}|\t)/.test(line) || listItem.test(line) : /^(?: {4}|\t)/.test(line)
  }

  #finishBlock(end: number) {
    this.#open.push(detached(this.#text.slice(this.#blockStart, end)))
    this.#blockStart = end
    this.#startBlock()
    if (this.#open.length < blocksPerGroup) return
    this.#groups.push(this.#open)
    this.#open = []
  }
}
