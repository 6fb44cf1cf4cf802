import { Fragment, type Node, Slice } from 'prosemirror-model'
import type { EditorProps } from 'prosemirror-view'
import { pastedFiles } from '#composer/attachments/pastedFiles.ts'
import { columnCount, readTable, type TableGrid } from '#composer/tables/detectPastedTable.ts'
import { markdownToDoc } from '../markdown/readMarkdown.ts'
import { itemNumbers } from './itemNumbers.ts'
import { nodes, schema } from './schema.ts'

/** The first picture among what was pasted or dropped. */
export const pictureIn = (data: DataTransfer | null) =>
  data ? pastedFiles(data).find(({ type }) => type.startsWith('image/')) : undefined

/** Text is read as it will be when the note is opened the next time; only its lines when it is pasted as plain text. */
export const pastedText: EditorProps['clipboardTextParser'] = (text, _, plain) => {
  if (plain || !text.trim()) return new Slice(Fragment.from(linesAsWritten(text)), 1, 1)
  const { content } = schema.nodeFromJSON(markdownToDoc(text))
  const isOpen = (end: 'firstChild' | 'lastChild') => content[end]?.type === nodes.paragraph
  return new Slice(content, isOpen('firstChild') ? 1 : 0, isOpen('lastChild') ? 1 : 0)
}

function linesAsWritten(text: string) {
  const [first = [], ...others] = text.split(/\r\n?|\n/).map((line) => (line ? [schema.text(line)] : []))
  return nodes.paragraph!.create(null, [
    ...first,
    ...others.flatMap((line) => [nodes.hardBreak!.create(), ...line]),
  ])
}

/** The selected lines as they read: the numbers of a list belong to them, unless a part of one line is selected. */
export const copiedText: EditorProps['clipboardTextSerializer'] = (_, { state }) => {
  const { $from, from, $to, to } = state.selection
  const isPartOfLine = $from.parent.isTextblock && $from.sameParent($to)
  const known = new Map<Node, readonly number[]>()
  const numbersIn = (list: Node) => {
    const numbers = known.get(list) ?? itemNumbers(list)
    known.set(list, numbers)
    return numbers
  }
  let text = ''
  let wasItem = false
  state.doc.nodesBetween(from, to, (block, pos) => {
    if (!block.isTextblock) return
    const start = pos + 1
    const place = state.doc.resolve(pos)
    const isItem = place.depth > 1 && place.node(-1).type.isInGroup('list')
    const isNumbered = isItem && place.node(-1).type === nodes.orderedList
    if (text) text += isItem && wasItem ? '\n' : '\n\n'
    if (isNumbered && from <= start && !isPartOfLine)
      text += `${numbersIn(place.node(-1))[place.index(-1)]}. `
    text += block.textBetween(Math.max(0, from - start), Math.min(block.content.size, to - start))
    wasItem = isItem
  })
  return text
}

/** Notes have no raised letters: 10⁶ would be pasted as 106. */
export function withPowers(html: string) {
  if (!/<sup[\s>]/i.test(html)) return html
  // What comes behind the start of a body stays in it, also the styles of a head.
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  for (const raised of body.querySelectorAll('sup:not(:has(a))')) {
    const power = raised.textContent
    if (/^\s*[\d+−–-]+\s*$/.test(power))
      raised.replaceWith(power.replace(/\S/g, (sign) => '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁻'['0123456789+−–-'.indexOf(sign)]!))
  }
  return body.innerHTML
}

/** What would lose its form in a single line: a table around it lays out a page. */
const forms = 'table, ul, ol, pre, img, h1, h2, h3, h4, h5, h6'

/** Notes have no tables: each row becomes a line, and what was laid out in cells stands one below the other. */
export function withoutTables(html: string) {
  if (!/<table[\s>]/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const tables = [...body.querySelectorAll('table')].map((table) => ({
    table,
    isLayout: table.querySelector(forms) !== null,
  }))
  for (const { isLayout, table } of tables.reverse()) {
    const grid = isLayout ? [] : readTable(table)
    table.replaceWith(...(columnCount(grid) > 1 ? [linesOf(grid)] : [...table.rows].flatMap(blocksOf)))
  }
  return body.innerHTML
}

function linesOf(grid: TableGrid) {
  const lines = document.createElement('p')
  for (const row of grid.filter((row) => row.some(Boolean))) {
    if (lines.hasChildNodes()) lines.append(document.createElement('br'))
    lines.append(`| ${row.join(' | ')} |`)
  }
  return lines
}

const blocksOf = ({ cells }: HTMLTableRowElement) =>
  [...cells].map((cell) => {
    const block = document.createElement('div')
    block.append(...cell.childNodes)
    return block
  })
