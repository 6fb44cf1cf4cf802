import type { Node } from 'prosemirror-model'
import type { DocNode } from '../markdown/docNode.ts'
import { linesOf, parseBlocks } from '../markdown/readMarkdown.ts'
import { blockToMarkdown } from '../markdown/writeMarkdown.ts'
import { schema } from './schema.ts'

/** How a block was written, which no change may spoil that doesn't touch it. */
interface Origin {
  readonly index: number
  readonly markdown: string
  /** Ends code without an end, which would take in what follows it by now. */
  readonly ending: string
}

/** What stands between two blocks that know nothing of each other. */
const apart = '\n\n'

/** A note as it was opened. It writes a changed document so that untouched blocks keep their very letters. */
export class WrittenNote {
  readonly doc: Node
  readonly #blocks: readonly Node[]
  /** What stands between each block and the next one. */
  readonly #gaps: readonly string[]
  readonly #before: string
  readonly #after: string
  readonly #origins = new WeakMap<Node, Origin>()
  readonly #written = new WeakMap<Node, string>()
  readonly #parts = new WeakMap<Node, { above: Node | undefined; markdown: string }>()

  constructor(markdown: string) {
    const lines = linesOf(markdown)
    const blocks = parseBlocks(lines)
    const content = blocks.map(({ node }) => node)
    this.doc = schema.nodeFromJSON({
      type: 'doc',
      content: content.length ? content : [{ type: 'paragraph' }],
    })
    this.#blocks = blocks.map((_, index) => this.doc.child(index))
    const blank = (from: number, to?: number) => lines.slice(from, to).map((line) => `${line}\n`)
    this.#before = blocks[0] ? blank(0, blocks[0].from).join('') : ''
    this.#gaps = blocks.slice(1).map(({ from }, index) => `\n${blank(blocks[index]!.to, from).join('')}`)
    this.#after = blocks.length
      ? lines
          .slice(blocks.at(-1)!.to)
          .map((line) => `\n${line}`)
          .join('')
      : ''
    for (const [index, { from, to, lacks }] of blocks.entries()) {
      const markdown = lines.slice(from, to).join('\n')
      this.#origins.set(this.#blocks[index]!, { index, markdown, ending: lacks ? `\n${lacks}` : '' })
    }
  }

  /** Empty lines at the end say nothing. */
  markdownOf(doc: Node) {
    let count = doc.childCount
    while (count > 0 && isEmpty(doc.child(count - 1))) count--
    const parts = [this.#before]
    let above: Node | undefined
    for (let index = 0; index < count; index++) {
      const block = doc.child(index)
      parts.push(this.#partOf(block, above))
      above = block
    }
    return parts.some((part, index) => index > 0 && /\S/.test(part)) ? parts.join('') + this.#after : ''
  }

  /** A block with what stands between it and the one above. */
  #partOf(block: Node, above: Node | undefined) {
    const known = this.#parts.get(block)
    if (known && known.above === above) return known.markdown
    const markdown = (above ? this.#between(above, block) : '') + this.#blockMarkdown(block)
    this.#parts.set(block, { above, markdown })
    return markdown
  }

  #blockMarkdown(block: Node) {
    const origin = this.#originOf(block)
    if (origin) return origin.markdown
    let markdown = this.#written.get(block)
    if (markdown === undefined) {
      markdown = blockToMarkdown(block.toJSON() as DocNode)
      this.#written.set(block, markdown)
    }
    return markdown
  }

  /** An undone change gives a block that is equal to the one it had been. */
  #originOf(block: Node): Origin | undefined {
    const origin = this.#origins.get(block)
    if (origin || this.#written.has(block)) return origin
    const equal = this.#blocks.find((other) => other.nodeSize === block.nodeSize && other.eq(block))
    const found = equal && this.#origins.get(equal)
    if (found) this.#origins.set(block, found)
    return found
  }

  #between(before: Node, after: Node) {
    return (this.#originOf(before)?.ending ?? '') + this.#gap(before, after)
  }

  /** What stood there, as long as blocks of the same kinds stand on both sides of it. */
  #gap(before: Node, after: Node) {
    const [above, below] = [this.#originOf(before)?.index, this.#originOf(after)?.index]
    if (above !== undefined && below !== undefined) return (above + 1 === below && this.#gaps[above]) || apart
    const index = above ?? (below ?? 0) - 1
    const gap = this.#gaps[index]
    const isAsBefore =
      this.#blocks[index]?.type === before.type && this.#blocks[index + 1]?.type === after.type
    return gap && isAsBefore && (before.type !== after.type || gap.length > 1) ? gap : apart
  }
}

const isEmpty = (block: Node) => block.type === schema.nodes.paragraph && block.childCount === 0
