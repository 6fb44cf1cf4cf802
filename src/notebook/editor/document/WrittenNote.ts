import { Node } from 'prosemirror-model'
import type { DocNode } from '../markdown/docNode.ts'
import { linesOf, parseBlocks, type WrittenBlock } from '../markdown/readMarkdown.ts'
import { blockToMarkdown } from '../markdown/writeMarkdown.ts'
import { schema } from './schema.ts'

/** How a block was written, which no change may spoil that doesn't touch it. */
interface Origin {
  readonly index: number
  readonly markdown: string
}

/** What stands between two blocks that know nothing of each other. */
const apart = '\n\n'

/** A note as it was opened. It writes a changed document so that untouched blocks keep their very letters. */
export class WrittenNote {
  readonly doc: Node
  readonly #blocks: readonly Node[]
  /** The blank lines before each block, and those after the last one. */
  readonly #gaps: readonly string[]
  readonly #origins = new WeakMap<Node, Origin>()
  readonly #written = new WeakMap<Node, string>()
  #byText: Map<string, Node[]> | undefined

  constructor(markdown: string) {
    const lines = linesOf(markdown)
    const blocks = parseBlocks(lines)
    const content = blocks.map(({ node }) => node)
    this.doc = schema.nodeFromJSON({ type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] })
    this.#blocks = blocks.map((_, index) => this.doc.child(index))
    this.#gaps = [...blocks, undefined].map((block, index) => {
      const from = blocks[index - 1]?.to ?? 0
      const blank = lines.slice(from, block?.from).map((line) => `${line}\n`).join('')
      return index === 0 ? blank : block ? `\n${blank}` : `\n${blank}`.slice(0, -1)
    })
    for (const [index, block] of blocks.entries())
      this.#origins.set(this.#blocks[index]!, { index, markdown: writtenAs(lines, block) })
  }

  markdownOf(doc: Node) {
    let markdown = ''
    let isBlank = true
    for (let index = 0; index < doc.childCount; index++) {
      const block = this.#blockMarkdown(doc.child(index))
      if (block.trim()) isBlank = false
      markdown += (index === 0 ? this.#gaps[0] : this.#between(doc.child(index - 1), doc.child(index))) + block
    }
    return isBlank ? '' : markdown + this.#gaps.at(-1)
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
    this.#byText ??= Map.groupBy(this.#blocks, ({ textContent }) => textContent)
    const equal = this.#byText.get(block.textContent)?.find((other) => other.eq(block))
    const found = equal && this.#origins.get(equal)
    if (found) this.#origins.set(block, found)
    return found
  }

  /** The lines that stood there, as long as a block of the same kind stands on either side of them. */
  #between(before: Node, after: Node) {
    const [above, below] = [this.#originOf(before), this.#originOf(after)]
    if (above && below) return above.index + 1 === below.index ? this.#gaps[below.index]! : apart
    const index = above ? above.index + 1 : below?.index
    if (!index || index >= this.#blocks.length) return apart
    const neighbour = above ? after : before
    const isAsBefore = this.#blocks[above ? index : index - 1]!.type === neighbour.type
    const gap = this.#gaps[index]!
    return isAsBefore && (before.type !== after.type || gap.length > 1) ? gap : apart
  }
}

/** Code without an end would take in what follows it by now. */
function writtenAs(lines: readonly string[], { node, from, to, isOpen }: WrittenBlock) {
  const markdown = lines.slice(from, to).join('\n')
  return isOpen ? blockToMarkdown(node) : markdown
}
