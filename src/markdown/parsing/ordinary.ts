import type { Nodes, Root } from 'mdast'
import { guardOf, guardSigns, withSigns } from '#shared/text/ordinarySigns.ts'

/** In a row of a table "`a || b`" stands in one cell. */
const guardCells = (text: string) =>
  text.replace(/^[ \t>]*\|.*`.*$/gm, (row) =>
    row.replace(/`[^`]+`/g, (code) =>
      code.replace(/\\?\|/g, (mark) => (mark === '|' ? guardOf(mark) : mark)),
    ),
  )

/** Reads a text without taking "60*40" or "C:\temp\.git" for marks. */
export function readOrdinarySigns(source: string, parse: (guarded: string) => Root): Root {
  const guarded = guardCells(guardSigns(source))
  const tree = parse(guarded)
  if (guarded !== source) restore(tree)
  return tree
}

function restore(node: Nodes) {
  for (const [key, value] of Object.entries(node))
    if (typeof value === 'string') Object.assign(node, { [key]: withSigns(value) })
  if ('children' in node) for (const child of node.children) restore(child)
}
