import { type DiffRow, lcsLineDiff, rowsOf } from '#shared/text/lineDiff.ts'
import { lineText, type RichTextNode, rewritten } from './richText.ts'
import { changeBetween } from './textChange.ts'

export const isList = ({ type }: RichTextNode) => type.endsWith('List')

/** What an item says itself, on one line; lists in it are left out. */
export const itemText = (item: RichTextNode): string => {
  if (item.type === 'text') return item.text ?? ''
  const own = (item.content ?? []).filter((child) => !isList(child))
  return own.map((child) => (child.type === 'text' ? (child.text ?? '') : lineText(child.content))).join(' ')
}

/** The number that a list begins with. */
export function firstNumber({ attrs }: RichTextNode) {
  const start = attrs?.start
  return Number.isSafeInteger(start) ? Number(start) : 1
}

export const listsIn = ({ content = [] }: RichTextNode) => content.filter(isList)

const oneLine = (text: string) => text.replaceAll('\n', ' ')

/** A list as a text with a line for each of its items. */
export const listText = ({ content = [] }: RichTextNode) =>
  content.map((item) => oneLine(itemText(item))).join('\n')

/** More pairs of lines than that aren't compared, and each line counts as written over. */
const mostPairs = 1_000_000

/** Which lines of a list went and came. One that was written over stands right before what it is now. */
export function listDiff(before: readonly string[], after: readonly string[]): DiffRow[] {
  // Most of a long list is as it was, and comparing every line with every other takes long.
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++
  const old = before.slice(start, before.length - end)
  const fresh = after.slice(start, after.length - end)
  const between =
    old.length * fresh.length > mostPairs
      ? [...rowsOf('-', old), ...rowsOf('+', fresh)]
      : inPairs(lcsLineDiff(old, fresh))
  return [...rowsOf(' ', before.slice(0, start)), ...between, ...rowsOf(' ', after.slice(after.length - end))]
}

/** Puts each line that was written over right before what it is now. */
function inPairs(diff: readonly DiffRow[]) {
  const gone: string[] = []
  const added: string[] = []
  const endGap = () => {
    let rows: DiffRow[] = []
    for (let old = gone.shift(); old !== undefined; old = gone.shift()) {
      const place = likest(old, added.slice(0, Math.max(1, added.length - gone.length)))
      const fresh = rowsOf('+', added.splice(0, place))
      rows = rows.concat(fresh, rowsOf('-', [old]), rowsOf('+', added.splice(0, 1)))
    }
    return rows.concat(rowsOf('+', added.splice(0)))
  }
  const rows = diff.flatMap((row) => {
    if (row.sign === ' ') return [...endGap(), row]
    const lines = row.sign === '-' ? gone : added
    lines.push(row.text)
    return []
  })
  return rows.concat(endGap())
}

/** The place of the line that has most of an old one. */
function likest(old: string, lines: readonly string[]) {
  const kept = (line: string) => line.length - changeBetween(old, line).text.length
  return lines.reduce((best, line, at) => (kept(line) > kept(lines[best]!) ? at : best), 0)
}

/** The list with other lines. An item whose line stays keeps all it has: ticks, looks and lists in it. */
export function withListText(list: RichTextNode, text: string): RichTextNode {
  const type = list.type === 'taskList' ? 'taskItem' : 'listItem'
  const items = [...(list.content ?? [])]
  const before = items.map((item) => oneLine(itemText(item)))
  const after = text.split('\n')
  const content: RichTextNode[] = []
  let gone: RichTextNode[] = []
  const endGap = () => {
    content.push(...gone.flatMap(itemsWithin))
    gone = []
  }
  for (const { sign, text: line } of listDiff(before, after)) {
    if (sign === '-') gone.push(items.shift()!)
    else if (sign === ' ') {
      endGap()
      content.push(items.shift()!)
    } else {
      const old = gone.shift()
      if (old) content.push(withItemText(old, type, line))
      else if (line.trim()) content.push(newItem(type, line))
    }
  }
  endGap()
  return { ...list, content: content.length > 0 ? content : [newItem(type, '')] }
}

/** What is left of an item whose own line is gone: nobody has seen the lists in it among the lines. */
const itemsWithin = (item: RichTextNode) => listsIn(item).flatMap(({ content = [] }) => content)

const newItem = (type: string, text: string) => ({
  type,
  attrs: type === 'taskItem' ? { checked: false } : undefined,
  content: [{ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }],
})

function withItemText(item: RichTextNode, type: string, text: string): RichTextNode {
  const own = (item.content ?? []).filter((child) => !isList(child))
  const [line] = own
  if (own.length !== 1 || line?.type !== 'paragraph' || lineText(line.content).includes('\n')) {
    const fresh = newItem(type, text)
    return { ...fresh, attrs: item.attrs ?? fresh.attrs, content: [...fresh.content, ...listsIn(item)] }
  }
  const content = rewritten(line.content ?? [], changeBetween(lineText(line.content), text))
  return { ...item, content: item.content!.map((child) => (child === line ? { ...line, content } : child)) }
}
