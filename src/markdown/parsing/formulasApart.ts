/*
 * Lifts inline formulas that fill their own lines out of their paragraphs. The walk goes down to
 * every parent of paragraphs and replaces each such paragraph by its parts: words, formula, words.
 * The tree is changed in place, and the source is needed because a node doesn't tell which marks
 * enclosed it.
 */
import type { Nodes, Paragraph, PhrasingContent, Root, RootContent } from 'mdast'

/** A formula between "$$", or "\[" and "\]", that has its lines to itself is set apart from the words around it. */
export function formulasApart(tree: Root, source: string) {
  if (/\$\$|\\\[/.test(source)) setApart(tree, source)
}

function setApart(node: Nodes, source: string) {
  if (!('children' in node)) return
  // Paragraphs are left to the next step, since only their parent can put several nodes in the
  // place of one.
  for (const child of node.children) if (child.type !== 'paragraph') setApart(child, source)
  if (node.children.some(({ type }) => type === 'paragraph'))
    node.children = (node.children as RootContent[]).flatMap((child) =>
      child.type === 'paragraph' ? partsOf(child, source) : child,
    ) as typeof node.children
}

function partsOf(paragraph: Paragraph, source: string): RootContent[] {
  const { children } = paragraph
  const parts: RootContent[] = []
  // Index of the first child not yet handed out. It stays 0 until a formula is set apart, and then
  // the paragraph is returned as it was.
  let from = 0
  for (const [at, child] of children.entries()) {
    if (child.type !== 'inlineMath' || !isApart(source, child.position?.start.offset)) continue
    const [before, after] = [children[at - 1], children[at + 1]]
    // For "a", "$$x$$" and "b" on three lines, the neighbours are "a\n" and "\nb", so both tests
    // pass and a paragraph, a formula and a paragraph result. In "a $$x$$" the formula stays
    // inline.
    if (!isLineEnd(before, /\n[ \t]*$/) || !isLineEnd(after, /^[ \t]*\n/)) continue
    // The data of an inline formula describes how to draw it within a line, so the block must not
    // inherit it.
    parts.push(...words(children.slice(from, at)), { ...child, type: 'math', data: undefined })
    from = at + 1
  }
  return from ? [...parts, ...words(children.slice(from))] : [paragraph]
}

const isApart = (source: string, at?: number) => source.startsWith('$$', at) || source.startsWith('\\[', at)

const isLineEnd = (node: PhrasingContent | undefined, end: RegExp) =>
  !node || node.type === 'break' || (node.type === 'text' && end.test(node.value))

/** What stands before or behind such a formula, without the ends of its lines. */
function words(nodes: readonly PhrasingContent[]): Paragraph[] {
  const children = nodes.flatMap((node, at) => {
    const isAtEnd = at === 0 || at === nodes.length - 1
    // Only the outermost nodes touch a formula or the edge of the paragraph; line breaks between
    // the others are part of the words.
    if (node.type !== 'text' || !isAtEnd) return node.type === 'break' && isAtEnd ? [] : node
    const begun = at === 0 ? node.value.replace(/^\s*\n/, '') : node.value
    const value = at === nodes.length - 1 ? begun.trimEnd() : begun
    return value ? { ...node, value } : []
  })
  const [start, end] = [nodes[0]?.position?.start, nodes.at(-1)?.position?.end]
  // Between two formulas there may be nothing but a line end; no empty paragraph is made of it.
  return children.length ? [{ type: 'paragraph', children, position: start && end && { start, end } }] : []
}
