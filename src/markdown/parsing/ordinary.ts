import type { Nodes, Root } from 'mdast'
import { guardOf, guardSigns, withSigns } from '#shared/text/ordinarySigns.ts'

const row = /^[ \t>]*\|.*[`$].*$/gm
/** Code, and formulas; "|$5|$6|" are prices. */
const whole = /(`+)[^`]+\1|\$[^\s$|\u2e80-\uffff](?:[^$\u2e80-\uffff]*[^\s$|\u2e80-\uffff])?\$/g

/** In a row "`a || b`" and "$P(A|B)$" stand in one cell. */
const guardCells = (text: string) =>
  text.replace(row, (cells) =>
    cells.replace(whole, (cell, code?: string) =>
      cell.replace(code ? /\\?\|/g : /\\\||\|(?=\S)/g, (mark) => (mark === '|' ? guardOf(mark) : mark)),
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
