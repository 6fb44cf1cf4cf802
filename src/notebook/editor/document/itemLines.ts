import type { Node } from 'prosemirror-model'
import { Plugin, type Transaction } from 'prosemirror-state'
import { blockEnd } from './commands.ts'
import { nodes } from './schema.ts'

/** An item of a list is one line in markdown: a line break in it, however it got there, begins the next item. */
export const itemLines = new Plugin({
  appendTransaction(transactions, _, { doc, tr }) {
    const breaks: number[] = []
    const { from, to } = changedRange(transactions)
    if (from > to) return null
    doc.nodesBetween(from, to, (node, pos) => {
      if (node.type === nodes.hardBreak && isItem(doc.resolve(pos).node(-1))) breaks.push(pos)
    })
    for (const pos of breaks.reverse()) {
      const item = doc.resolve(pos).node(-1).type
      tr.replace(pos, pos + 1, blockEnd(item, nodes.paragraph!))
    }
    return breaks.length ? tr : null
  },
})

const isItem = (node: Node) => node.type === nodes.listItem || node.type === nodes.taskItem

/** From the first to the last place that changed: what lies between them may have come into a list by that. */
function changedRange(transactions: readonly Transaction[]) {
  let [from, to] = [Number.POSITIVE_INFINITY, 0]
  for (const map of transactions.flatMap(({ mapping }) => mapping.maps)) {
    if (from <= to) [from, to] = [map.map(from, -1), map.map(to, 1)]
    map.forEach((_from, _to, newFrom, newTo) => {
      from = Math.min(from, newFrom)
      to = Math.max(to, newTo)
    })
  }
  return { from, to }
}
