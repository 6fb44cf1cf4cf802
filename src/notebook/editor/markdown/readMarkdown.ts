/*
 * Builds the tree of blocks from the lines of a Markdown text. `parseBlocks` skips blank lines,
 * asks `readBlock` for the block that begins at a line and goes on at the `to` it returns, so a
 * block must take at least one line or the loop never ends. Quotes lose one mark per line and go
 * through `parseBlocks` again, while lists nest by indent within `parseList`. Headings, list items
 * and paragraphs pass their text to `parseInline` line by line, so no inline mark reaches across a
 * line break.
 */
import { type DocNode, withContent } from './docNode.ts'
import { parseInline } from './readInline.ts'

/** Deeper quotes are text, and deeper lists lie side by side. */
const deepest = 50

/** A block and the lines it was written in: the first one, and the one after its last. */
interface WrittenBlock {
  readonly node: DocNode
  readonly from: number
  readonly to: number
  /** The closing line that a block of code lacks. */
  readonly lacks?: string
}

const paragraph = (text: string) => withContent({ type: 'paragraph' }, parseInline(text))

export const linesOf = (markdown: string) => markdown.replace(/\r\n?/g, '\n').split('\n')

export function markdownToDoc(markdown = ''): DocNode {
  const blocks = parseBlocks(linesOf(markdown)).map(({ node }) => node)
  return { type: 'doc', content: blocks.length ? blocks : [{ type: 'paragraph' }] }
}

export function parseBlocks(lines: readonly string[], depth = 0): WrittenBlock[] {
  const blocks: WrittenBlock[] = []
  for (let at = 0; at < lines.length; ) {
    if (!lines[at]!.trim()) {
      at++
      continue
    }
    const block = readBlock(lines, at, depth)
    blocks.push(block)
    at = block.to
  }
  return blocks
}

function readBlock(lines: readonly string[], from: number, depth: number): WrittenBlock {
  const line = lines[from]!
  // The order matters: "- - -" and "* * *" also match a list line, so `ruleOf` has to be asked
  // before `parseListLine`.
  const node = headingOf(line) ?? ruleOf(line) ?? pictureOf(line)
  if (node) return { node, from, to: from + 1 }
  const fence = fenceOf(line)
  // Several words or a backtick behind the marks make no code block: "```a```" falls through to a
  // paragraph, where it is read as inline code.
  if (fence && !/[\s`]/.test(fence.rest)) return readCode(lines, from, fence)
  if (isQuoted(line, depth)) return readQuote(lines, from, depth)
  const item = parseListLine(line)
  if (item) {
    const { node, to } = parseList(lines, from, item, 0)
    return { node, from, to }
  }
  return readParagraph(lines, from, depth)
}

function readParagraph(lines: readonly string[], from: number, depth: number): WrittenBlock {
  const content = parseInline(lines[from]!)
  // The first line is taken without asking `isBlockStart`, which is also true of a fence that
  // `readBlock` has just turned down. Asked here, it would leave that line unread.
  let to = from + 1
  for (; to < lines.length && lines[to]!.trim() && !isBlockStart(lines[to]!, depth); to++) {
    content.push({ type: 'hardBreak' })
    for (const node of parseInline(lines[to]!)) content.push(node)
  }
  return { node: { type: 'paragraph', content }, from, to }
}

const isBlockStart = (line: string, depth: number) =>
  headingStart.test(line) ||
  isQuoted(line, depth) ||
  Boolean(fenceOf(line) ?? ruleOf(line) ?? pictureOf(line) ?? parseListLine(line))

interface Fence {
  mark: string
  length: number
  /** What follows the marks, such as the language. */
  rest: string
}

function fenceOf(line: string): Fence | undefined {
  const start = /^ {0,3}(?=```|~~~)/.exec(line)?.[0].length
  if (start === undefined) return undefined
  const mark = line[start]!
  let end = start
  while (line[end] === mark) end++
  return { mark, length: end - start, rest: line.slice(end).trim() }
}

function readCode(lines: readonly string[], from: number, opening: Fence): WrittenBlock {
  const closes = (line: string) => {
    const fence = fenceOf(line)
    // A block opened with four backticks can thus hold a line of three, and a fence with words
    // behind it closes nothing.
    return fence?.rest === '' && fence.mark === opening.mark && fence.length >= opening.length
  }
  let end = from + 1
  while (end < lines.length && !closes(lines[end]!)) end++
  const text = lines.slice(from + 1, end).join('\n')
  const node = { type: 'codeBlock', attrs: { language: opening.rest || null } }
  const block = { node: withContent(node, text ? [{ type: 'text', text }] : []), from }
  // Without a closing line the block takes in the remaining lines, and `lacks` holds the line that
  // would close it, as long as the opening one.
  return end < lines.length
    ? { ...block, to: end + 1 }
    : { ...block, to: end, lacks: opening.mark.repeat(opening.length) }
}

const headingStart = /^ {0,3}(#{1,6})[ \t]+/

function headingOf(line: string): DocNode | undefined {
  const [opening, marks] = headingStart.exec(line) ?? []
  if (!opening || !marks) return undefined
  const text = withoutClosingMarks(line.slice(opening.length))
  return withContent({ type: 'heading', attrs: { level: marks.length } }, parseInline(text))
}

/** Without the blanks and "#" at its end, unless the "#" belongs to the last word: "C#". */
function withoutClosingMarks(text: string) {
  // In "C# ##" this goes back to 1; the first blank from there is at 2, so "C#" remains. In "C#"
  // alone no blank follows, and the text stays whole.
  let start = text.length
  while (start > 0 && /[\s#]/.test(text[start - 1]!)) start--
  const blank = text.slice(start).search(/\s/)
  return blank < 0 ? text : text.slice(0, start + blank)
}

const ruleOf = (line: string): DocNode | undefined =>
  /^ {0,3}([-*_])[ \t]*(?:\1[ \t]*){2,}$/.test(line) ? { type: 'horizontalRule' } : undefined

function pictureOf(line: string): DocNode | undefined {
  const [, alt, src] = /^!\[([^\]]*)\]\(([^)\s]+)\)\s*$/.exec(line) ?? []
  return src ? { type: 'noteImage', attrs: { alt, src } } : undefined
}

/** ">=5 件" is no quote. */
export const quoteMark = /^ {0,3}>(?![=\d._])\s?/
const isQuoted = (line: string, depth: number) => depth < deepest && quoteMark.test(line)

function readQuote(lines: readonly string[], from: number, depth: number): WrittenBlock {
  // One mark goes per level: ">> a" becomes "> a", a quote again at `depth + 1`. A line without
  // the mark ends the quote, even in the middle of a paragraph.
  let to = from
  while (to < lines.length && quoteMark.test(lines[to]!)) to++
  const inner = lines.slice(from, to).map((line) => line.replace(quoteMark, ''))
  const blocks = parseBlocks(inner, depth + 1).map(({ node }) => node)
  const content = blocks.length ? blocks : [{ type: 'paragraph' }]
  return { node: { type: 'blockquote', content }, from, to }
}

interface ListLine {
  kind: 'task' | 'bullet' | 'ordered'
  indent: number
  text: string
  checked: boolean
  /** The number it was written with. */
  number: number
}

/** A list would make "1." of "001.". */
function parseListLine(line: string): ListLine | undefined {
  const [prefix, blanks, mark] = /^([ \t]*)([-*]|\+(?![ \t]+\d)|(?:0|[1-9]\d{0,8})\.)[ \t]/.exec(line) ?? []
  if (prefix === undefined || blanks === undefined || mark === undefined) return undefined
  const indent = blanks.replaceAll('\t', '  ').length
  const text = line.slice(prefix.length)
  const number = Number.parseInt(mark, 10)
  // `parseInt` gives `NaN` for "-", "*" and "+". The test is for that and not for a falsy value,
  // since "0." is a number too.
  if (!Number.isNaN(number)) return { kind: 'ordered', indent, text, checked: false, number }
  const [box, tick] = /^\[([ xX])\][ \t]/.exec(text) ?? []
  if (!box) return { kind: 'bullet', indent, text, checked: false, number: 1 }
  return { kind: 'task', indent, text: text.slice(box.length), checked: tick !== ' ', number: 1 }
}

const listTypes = { task: 'taskList', bullet: 'bulletList', ordered: 'orderedList' } as const

/** One list of one kind at one indent, with the deeper ones that belong to its items. */
function parseList(lines: readonly string[], from: number, first: ListLine, depth: number) {
  const { kind, indent } = first
  const continues = (line: ListLine | undefined) => line?.indent === indent && line.kind === kind
  const items: DocNode[] = []
  // One less than the first number, so that the first item counts as in order; where an ordered
  // list begins is kept in `start` instead.
  let before = first.number - 1
  let at = from
  for (;;) {
    const line = at < lines.length ? parseListLine(lines[at]!) : undefined
    if (!continues(line)) {
      // One blank line is passed over if an item of this same list follows. Two of them, or a
      // deeper item behind one, end the list.
      const isGap = at + 1 < lines.length && !lines[at]!.trim()
      if (!isGap || !continues(parseListLine(lines[at + 1]!))) break
      at++
      continue
    }
    const content: DocNode[] = [paragraph(line!.text)]
    at++
    // An item can hold several lists, as when the deeper lines change their kind. At the limit
    // they are left to the list above, which adds them beside this one.
    while (at < lines.length && depth < deepest) {
      const inner = parseListLine(lines[at]!)
      if (!inner || inner.indent <= indent) break
      const nested = parseList(lines, at, inner, depth + 1)
      content.push(nested.node)
      at = nested.to
    }
    const { checked, number } = line!
    // "1. 1. 1." is counted, "301. 305. 310." stays.
    const isCounted = (number === before && number < 2) || number === before + 1
    before = number
    if (kind === 'task') items.push({ type: 'taskItem', attrs: { checked }, content })
    else items.push({ type: 'listItem', ...(!isCounted && { attrs: { number } }), content })
  }
  const start = kind === 'ordered' && first.number !== 1 ? { attrs: { start: first.number } } : {}
  return { node: { type: listTypes[kind], ...start, content: items }, to: at }
}
