import { sameJson } from '#shared/sameJson.ts'
import { isList, itemText, listDiff, listsIn } from './listText.ts'
import type { RichTextNode } from './richText.ts'

/** What somebody has made of a list. */
interface Edition {
  /** What became of each item; none of one that was deleted. */
  items: readonly (RichTextNode | undefined)[]
  /** What came before each of them, and at last behind them all. */
  added: readonly (readonly RichTextNode[])[]
}

function editionOf(before: readonly RichTextNode[], after: readonly RichTextNode[]): Edition {
  const left = [...after]
  const items: (RichTextNode | undefined)[] = []
  const added: RichTextNode[][] = [[]]
  /** Items in a row that are gone, and in whose place nothing has come yet. */
  let gone = 0
  // An item with another tick, or with more in it, is still the same.
  for (const { sign } of listDiff(before.map(itemText), after.map(itemText))) {
    if (sign === '+') {
      if (gone > 0) items[items.length - gone--] = left.shift()
      else added.at(-1)!.push(left.shift()!)
      continue
    }
    const old = before[items.length]
    const now = sign === ' ' ? left.shift() : undefined
    gone = now ? 0 : gone + 1
    items.push(sameJson(now, old) ? old : now)
    added.push([])
  }
  return { items, added }
}

/** Whether nothing has happened to a list but that items were deleted. */
export function isListDeletion(
  { content: before = [] }: RichTextNode,
  { content: after = [] }: RichTextNode,
) {
  const { added, items } = editionOf(before, after)
  return added.flat().length === 0 && items.every((item, at) => !item || item === before[at])
}

/** A list with what two people made of it at the same time. Where both wrote in one item, the first one's words stay. */
export function mergedList(before: RichTextNode, first: RichTextNode, second: RichTextNode): RichTextNode {
  const items = before.content ?? []
  const one = editionOf(items, first.content ?? [])
  const other = editionOf(items, second.content ?? [])
  const content = other.added.flatMap((added, at) => {
    const item = mergedItem(items[at], one.items[at], other.items[at])
    return [...addedByBoth(one.added[at]!, added), ...(item ? [item] : [])]
  })
  return { ...second, content }
}

/** A list without its fresh lines that another one has too: whoever has seen them may have moved them. */
export function withoutSeen(before: RichTextNode, list: RichTextNode, other: RichTextNode): RichTextNode {
  const linesOf = ({ content = [] }: RichTextNode) => new Set(content.map(itemText))
  const [old, seen] = [linesOf(before), linesOf(other)]
  const isSeen = (line: string) => !old.has(line) && seen.has(line)
  return { ...list, content: list.content?.filter((item) => !isSeen(itemText(item))) }
}

/** What two people have added in one place, each item once; whoever has them all has their order. */
function addedByBoth(first: readonly RichTextNode[], second: readonly RichTextNode[]) {
  const lacking = (items: readonly RichTextNode[], among: readonly RichTextNode[]) =>
    items.filter((item) => !among.some((twin) => sameJson(item, twin)))
  if (first.length > second.length && lacking(second, first).length === 0) return first
  return [...second, ...lacking(first, second)]
}

/** An item that one has deleted and the other has written in stays. */
function mergedItem(before?: RichTextNode, first?: RichTextNode, second?: RichTextNode) {
  if (first === before) return second
  if (second === before) return first
  if (!before || !first || !second) return first ?? second
  const { attrs } = first.attrs?.checked === before.attrs?.checked ? second : first
  const line = sameJson(lineOf(first), lineOf(before)) ? second : first
  const within = sameJson(listsIn(first), listsIn(before)) ? second : first
  return { ...first, attrs, content: [...lineOf(line), ...listsIn(within)] }
}

/** What an item holds beside the lists in it. */
const lineOf = ({ content = [] }: RichTextNode) => content.filter((child) => !isList(child))
