import type { Nodes } from 'mdast'
import { listPieces } from './longLists.ts'
import { outlineOf } from './parse.ts'

/** Where named links lead, by their names; those of footnotes begin with "^". */
export type Targets = ReadonlyMap<string, string>

export const noTargets: Targets = new Map()

const mostNames = 200
/** Names that are defined beyond so much text lead nowhere. */
const mostRead = 30_000

/** What the blocks of a text define, for they are read one by one, and which of these names no link uses. */
export function namesIn(blocks: readonly string[]) {
  const targets = new Map<string, string>()
  const defined = new Map<string, number>()
  let read = 0
  for (const block of blocks) {
    if (!block.includes(']:')) continue
    for (const piece of listPieces(block)) collectTargets(outlineOf(piece), targets, defined)
    read += block.length
    if (targets.size >= mostNames || read > mostRead) break
  }
  const words = defined.size ? plainWords(blocks.join('\n')) : ''
  const isUsed = (name: string) => words.split(`[${name}]`).length - 1 > defined.get(name)!
  return { targets, unused: new Set([...defined.keys()].filter((name) => !isUsed(name))) }
}

/** Where the links of a text lead that are named in it. */
export function targetsIn(blocks: readonly string[]): Targets {
  const { targets, unused } = namesIn(blocks)
  for (const name of unused) targets.delete(name)
  return targets.size ? targets : noTargets
}

const plainWords = (text: string) => text.toLowerCase().replace(/\s+/g, ' ')

/** The first target of a name counts. */
export function collectTargets(node: Nodes, targets: Map<string, string>, defined?: Map<string, number>) {
  const name =
    node.type === 'definition' ? node.identifier : node.type === 'footnoteDefinition' && `^${node.identifier}`
  if (name) defined?.set(name, (defined.get(name) ?? 0) + 1)
  if (name && !targets.has(name)) targets.set(name, node.type === 'definition' ? node.url : '')
  if ('children' in node) for (const child of node.children) collectTargets(child, targets, defined)
}

/** Definitions of the names that a block may use, to be read before it. */
export function namesFor(block: string, targets: Targets): string {
  if (!targets.size || !block.includes('[')) return ''
  const words = plainWords(block)
  return [...targets.keys()]
    .filter((name) => words.includes(name))
    .map((name) => `[${name}]: /\n\n`)
    .join('')
}
