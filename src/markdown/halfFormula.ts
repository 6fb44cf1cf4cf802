import type { Nodes, Root } from 'mdast'
import type { Parse } from './parsing/parse.ts'
import { openFormula } from './parsing/prices.ts'
import { openTexFormula } from './parsing/texFormulas.ts'
import { codeFence } from './readAhead.ts'

/** Reads a growing block that ends within a formula: half of one is none, and stays as it is written. */
export function readHalfFormula(source: string, parse: Parse): Root | undefined {
  const closed = codeFence.test(source) ? undefined : closedFormula(source)
  if (!closed) return undefined
  const root = parse(closed)
  for (let parent: Nodes | undefined = root; parent && 'children' in parent; ) {
    const last: Nodes | undefined = parent.children.at(-1)
    if (last?.type === 'math' || last?.type === 'inlineMath') {
      parent.children.pop()
      if (last.value.trim()) (parent.children as Nodes[]).push({ type: 'inlineCode', value: last.value })
      return root
    }
    parent = last
  }
  return undefined
}

/** The last letter may be half of the marks. */
function closedFormula(source: string) {
  const marks = openFormula(source)
  const bracket = openTexFormula(source)
  if (marks) return source.replace(/\${0,2}$/, '') + marks
  return bracket && source.replace(/\\$/, '') + bracket
}
