import type { Nodes, Root } from 'mdast'

/** Stands for a line that isn't read; as long as the line, so that places in the text stay right. */
const filler = '\ue000'
const fillers = /\ue000+/g

const quotes = /^(?:[ \t]*>){100}/
const lists = /^(?:(?:[ \t]*>)*[ \t]*(?:[-*+](?=[ \t])|\d{1,9}[.)](?=[ \t])|\[\^[^\]]*\]:)){20}/
const rule = /^[ \t]*(?:[-*_][ \t]*)+$/
const cells = /(?:\|[^|]*){200}/
const underline = /^ {0,3}(?:=|-+[ \t]*$)/
const mostUnderlines = 100

const mark = /[*_~[\]<`$&\\@!]|:\/\//g
const mostMarks = 800
const countMarks = (text: string) => text.match(mark)?.length ?? 0

const isTangled = (line: string) =>
  quotes.test(line) || (lists.test(line) && !rule.test(line)) || cells.test(line) || line.includes(filler)

/**
 * Parses a text in which somebody may have piled up marks by the hundred: the parser would take minutes for them.
 * Their lines are read as plain words. With an outline, the words of long paragraphs are looked at too.
 */
export function untangled(
  text: string,
  parse: (source: string) => Root,
  outline?: (text: string) => Root,
): Root {
  const overloaded = new Set(outline && countMarks(text) > mostMarks ? overloadedLines(outline(text)) : [])
  const plain: string[] = []
  let underlines = 0
  const lines = text.split('\n').map((line, at) => {
    const isPlain =
      isTangled(line) || (underline.test(line) && ++underlines > mostUnderlines) || overloaded.has(at + 1)
    if (!isPlain) return line
    plain.push(line)
    return filler.repeat(line.length)
  })
  if (!plain.length) return parse(text)
  const tree = parse(lines.join('\n'))
  restore(tree, plain)
  return tree
}

/** The lines of paragraphs, headings and cells that hold too many marks. */
function overloadedLines(node: Nodes): number[] {
  if (!('children' in node)) return []
  const [first] = node.children
  if (first?.type !== 'text') return node.children.flatMap(overloadedLines)
  if (countMarks(first.value) <= mostMarks) return []
  const { start, end } = node.position!
  return Array.from({ length: end.line - start.line + 1 }, (_, at) => start.line + at)
}

function restore(node: Nodes, lines: string[]) {
  if ('value' in node) node.value = node.value.replace(fillers, () => lines.shift() ?? '')
  else if ('children' in node) for (const child of node.children) restore(child, lines)
}
