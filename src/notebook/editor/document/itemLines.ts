import type { Node } from 'prosemirror-model'
import { Plugin, type Transaction } from 'prosemirror-state'
import { blockEnd } from './commands.ts'
import { nodes } from './schema.ts'

/** An item of a list is one line in markdown: a line break in it, however it got there, begins the next item. */
export const itemLines = new Plugin({
  appendTransaction(transactions, _, { doc, tr }) {
    const breaks = new Set<number>()
    for (const [from, to] of changedRanges(transactions))
      doc.nodesBetween(from, to, (node, pos) => {
        if (node.type === nodes.hardBreak && isItem(doc.resolve(pos).node(-1))) breaks.add(pos)
      })
    for (const pos of [...breaks].sort((one, other) => other - one)) {
      const item = doc.resolve(pos).node(-1).type
      tr.replace(pos, pos + 1, blockEnd(item, nodes.paragraph!))
    }
    return breaks.size ? tr : null
  },
})

const isItem = (node: Node) => node.type === nodes.listItem || node.type === nodes.taskItem

/** Where the document differs now, by places of its last state. */
function changedRanges(transactions: readonly Transaction[]) {
  const maps = transactions.flatMap(({ mapping }) => mapping.maps)
  const ranges: [number, number][] = []
  for (const [index, map] of maps.entries())
    map.forEach((_from, _to, from, to) => {
      const later = maps.slice(index + 1)
      ranges.push([
        later.reduce((pos, next) => next.map(pos, -1), from),
        later.reduce((pos, next) => next.map(pos, 1), to),
      ])
    })
  return ranges
}
