import { Plugin } from 'prosemirror-state'
import { blockEnd } from './commands.ts'
import { nodes } from './schema.ts'

/** An item of a list is one line in markdown: a line break in it, however it got there, begins the next item. */
export const itemLines = new Plugin({
  appendTransaction(transactions, before, { doc, tr }) {
    if (!transactions.some(({ docChanged }) => docChanged)) return null
    const from = before.doc.content.findDiffStart(doc.content)
    const to = before.doc.content.findDiffEnd(doc.content)
    if (from === null || !to) return null
    const breaks: number[] = []
    doc.nodesBetween(Math.min(from, to.b), Math.max(from, to.b), (node, pos, parent, index) => {
      const $pos = node.type === nodes.hardBreak && parent && index >= 0 ? doc.resolve(pos) : undefined
      if ($pos && $pos.node(-1).type.spec.content === 'paragraph list*') breaks.push(pos)
    })
    for (const pos of breaks.reverse()) {
      const item = doc.resolve(pos).node(-1).type
      tr.replace(pos, pos + 1, blockEnd(item, nodes.paragraph!))
    }
    return breaks.length ? tr : null
  },
})
