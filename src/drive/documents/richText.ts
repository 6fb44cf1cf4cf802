import { filledText, isRecord, readRows } from '#shared/records.ts'
import type { TextChange } from './textChange.ts'

/** A piece of a document, as the editors of all devices write it. What isn't known here stays as it came. */
export interface RichTextNode {
  readonly type: string
  readonly text?: string
  readonly attrs?: Readonly<Record<string, unknown>>
  readonly content?: readonly RichTextNode[]
  readonly marks?: readonly { readonly type: string }[]
}

const deepest = 40

/** Reads a piece with everything in it. What isn't one is left out, and so is what lies deeper than anybody writes. */
export function readRichText(value: unknown, depth = 0): RichTextNode | undefined {
  const type = isRecord(value) ? filledText(value.type) : undefined
  if (!isRecord(value) || !type || depth > deepest) return
  const { attrs, content, marks, text, ...rest } = value
  return {
    ...rest,
    type,
    ...(typeof text === 'string' && { text }),
    ...(isRecord(attrs) && { attrs }),
    ...(Array.isArray(marks) && { marks: readRows(marks, readMark) }),
    ...(Array.isArray(content) && { content: readRows(content, (child) => readRichText(child, depth + 1)) }),
  }
}

const readMark = (value: unknown) =>
  isRecord(value) && typeof value.type === 'string' ? { ...value, type: value.type } : undefined

/** All texts in it, run together. */
export function richTextPlain(node: RichTextNode | undefined): string {
  if (!node) return ''
  if (node.type === 'text') return node.text ?? ''
  return (node.content ?? []).map(richTextPlain).join('')
}

const isBreak = ({ type }: RichTextNode) => type === 'hardBreak'

/** What can be read in a piece of any kind, with a line for each of its lines. */
export function readableText({ content = [], text, type }: RichTextNode): string {
  if (type === 'text') return text ?? ''
  if (type === 'hardBreak') return '\n'
  const isLine = content.some((child) => child.type === 'text' || isBreak(child))
  return content.map(readableText).join(isLine ? '' : '\n')
}

/** The text of a line as people write it, its breaks included. */
export function lineText(nodes: readonly RichTextNode[] = []): string {
  return nodes.map((node) => (isBreak(node) ? '\n' : (node.text ?? lineText(node.content)))).join('')
}

interface Place {
  node: RichTextNode
  start: number
  end: number
}

function placesOf(nodes: readonly RichTextNode[]): Place[] {
  let end = 0
  return nodes.map((node) => {
    const start = end
    end += lineText([node]).length
    return { node, start, end }
  })
}

const isLink = ({ marks = [] }: RichTextNode) => marks.some(({ type }) => type === 'link')

/** Which text takes in what is written there: the one before it, as everywhere, but a link doesn't grow at its end. */
function hostOf(places: readonly Place[], at: number) {
  const texts = places.filter(({ node }) => node.type === 'text')
  const within = texts.find(({ start, end }) => start < at && at < end)
  const before = texts.find(({ node, end }) => at === end && !isLink(node))
  return within ?? before ?? texts.find(({ node, start }) => at === start && !isLink(node))
}

/** The nodes of a line with a part of their text written over; all that lies beside it stays as it is. */
export function rewritten(
  nodes: readonly RichTextNode[],
  { from, text, to }: TextChange,
  keepsBreaks = false,
): RichTextNode[] {
  const places = placesOf(nodes)
  const added = keepsBreaks ? [text] : text.split('\n')
  const deeper = text && places.find(({ node, start, end }) => node.content && start < from && from < end)
  const host = text && !deeper ? hostOf(places, from) : undefined
  let isWritten = !text || Boolean(deeper)
  const rows = places.flatMap((place) => {
    const { end, node, start } = place
    const own = { from: Math.max(0, from - start), to: Math.min(end, to) - start }
    const isTouched = own.to > own.from || place === host || place === deeper
    const before: RichTextNode[] = []
    if (!isWritten && !host && start >= from) {
      isWritten = true
      before.push(...textNodes({ type: 'text' }, added))
    }
    if (!isTouched) return [...before, node]
    if (node.content) {
      const inner = { ...own, to: Math.max(own.from, own.to), text: place === deeper ? text : '' }
      return [...before, { ...node, content: rewritten(node.content, inner) }]
    }
    if (node.type !== 'text') return before
    const whole = node.text ?? ''
    const tail = whole.slice(Math.max(own.from, own.to))
    if (place !== host) return [...before, ...textNodes(node, [whole.slice(0, own.from) + tail])]
    isWritten = true
    const lines = [...added]
    lines[0] = whole.slice(0, own.from) + lines[0]
    lines[lines.length - 1] += tail
    return textNodes(node, lines)
  })
  return isWritten ? rows : [...rows, ...textNodes({ type: 'text' }, added)]
}

/** Texts that look alike, with a break between each two. */
const textNodes = (like: RichTextNode, lines: readonly string[]): RichTextNode[] =>
  lines.flatMap((text, at) => [
    ...(at > 0 ? [{ type: 'hardBreak' }] : []),
    ...(text ? [{ ...like, text }] : []),
  ])
