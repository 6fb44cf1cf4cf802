import type { Nodes } from 'mdast'
import { listPieces } from './longLists.ts'
import { outlineOf } from './parse.ts'

/** Where named links lead, by their names; those of footnotes begin with "^". */
export type Targets = ReadonlyMap<string, string>

export const noTargets: Targets = new Map()

const mostNames = 200
/** Names that are defined beyond so much text lead nowhere. */
const mostRead = 30_000

/** What the blocks of a text define and use, for they are read one by one. The first target of a name counts. */
export function targetsIn(blocks: readonly string[]): Targets {
  const targets = new Map<string, string>()
  let read = 0
  for (const block of blocks) {
    if (!block.includes(']:')) continue
    for (const piece of listPieces(block)) collectTargets(outlineOf(piece), targets)
    read += block.length
    if (targets.size >= mostNames || read > mostRead) break
  }
  if (!targets.size) return noTargets
  const words = plainWords(blocks.join('\n'))
  for (const name of targets.keys()) if (!isUsed(name, words)) targets.delete(name)
  return targets
}

const plainWords = (text: string) => text.toLowerCase().replace(/\s+/g, ' ')

/** Whether a name stands anywhere but where it is defined. */
function isUsed(name: string, words: string) {
  const defined = words.indexOf(`[${name}]`)
  return defined < 0 || words.includes(`[${name}]`, defined + 1)
}

export function collectTargets(node: Nodes, targets: Map<string, string>) {
  const name =
    node.type === 'definition' ? node.identifier : node.type === 'footnoteDefinition' && `^${node.identifier}`
  if (name && !targets.has(name)) targets.set(name, node.type === 'definition' ? node.url : '')
  if ('children' in node) for (const child of node.children) collectTargets(child, targets)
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
