import type { CloudDocBlock } from './cloudDoc.ts'
import { lineText, type RichTextNode, rewritten } from './richText.ts'
import { changeBetween, type TextChange } from './textChange.ts'

const writtenKinds: ReadonlySet<string> = new Set(['blockquote', 'codeBlock', 'heading', 'paragraph'])

/** Texts and breaks, and what holds nothing else: a picture in a line, say, can't be written around. */
const isText = ({ content, type }: RichTextNode): boolean =>
  type === 'text' || type === 'hardBreak' || Boolean(content?.every(isText))

const isLine = ({ content = [], type }: RichTextNode) => type === 'paragraph' && content.every(isText)

/** Whether people write in it as in a text; lists have ways of their own. */
export function isWritable({ content, kind }: CloudDocBlock) {
  if (!writtenKinds.has(kind)) return false
  return (content.content ?? []).every(kind === 'blockquote' ? isLine : isText)
}

/** What people read and write in a block: a quotation has a line for each of its paragraphs. */
export const blockText = ({ content, kind }: CloudDocBlock): string =>
  kind === 'blockquote'
    ? (content.content ?? []).map((line) => lineText(line.content)).join('\n')
    : lineText(content.content)

/** The block with another text. Whatever lies beside the change stays as it is, with its links and its looks. */
export function withBlockText(block: CloudDocBlock, text: string): CloudDocBlock {
  const { content: node, kind } = block
  const change = changeBetween(blockText(block), text)
  const children = node.content ?? []
  const content =
    kind === 'blockquote'
      ? rewrittenQuote(children, change)
      : rewritten(children, change, kind === 'codeBlock')
  return { ...block, content: { ...node, content } }
}

/** Paragraphs that the change reaches into become one. */
function rewrittenQuote(paragraphs: readonly RichTextNode[], { from, text, to }: TextChange): RichTextNode[] {
  let next = 0
  const places = paragraphs.map((node) => {
    const start = next
    const end = start + lineText(node.content).length
    next = end + 1
    return { node, start, end }
  })
  const first = places.findIndex(({ end }) => from <= end)
  const last = places.findLastIndex(({ start }) => start <= to)
  const [opening, closing] = [places[first], places[last]]
  if (!opening || !closing) return [{ type: 'paragraph', content: rewritten([], { from: 0, to: 0, text }) }]
  const head = opening.node.content ?? []
  const line = first === last ? head : [...head, ...(closing.node.content ?? [])]
  const before = first === last ? 0 : opening.end - opening.start
  const change = { from: from - opening.start, to: before + to - closing.start, text }
  const joined = { ...opening.node, content: rewritten(line, change) }
  return [...paragraphs.slice(0, first), joined, ...paragraphs.slice(last + 1)]
}
