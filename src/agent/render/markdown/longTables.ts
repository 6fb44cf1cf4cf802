import type { Root, Table } from 'mdast'
import { Recent } from '../Recent.ts'

const rowsAtOnce = 50

/** Reads a long table in pieces that all have its head, so that only the last one is read again while it grows. */
export function readingLongTables(parse: (source: string) => Root): (source: string) => Root {
  const known = new Recent<Root>(100)
  const parseOnce = (source: string) => known.get(source) ?? known.set(source, parse(source))

  return (source) => {
    const lines = source.trimEnd().split('\n')
    if (lines.length <= 2 * rowsAtOnce || !lines.every((line) => line.startsWith('|'))) return parse(source)
    const head = lines.splice(0, 2)
    const pieces: Table[] = []
    while (lines.length) {
      const rows = lines.splice(0, rowsAtOnce)
      const piece = (lines.length ? parseOnce : parse)([...head, ...rows].join('\n'))
      const [table] = piece.children
      if (table?.type !== 'table') return parse(source)
      pieces.push(table)
    }
    const [first, ...others] = pieces
    const children = [...first!.children, ...others.flatMap((table) => table.children.slice(1))]
    return { type: 'root', children: [{ ...first!, children }] }
  }
}
