import { CodeBlocks } from '#shared/text/CodeBlocks.ts'

/** The diagrams of a text whose code block is closed: one that is still being written stays code. */
export function findDiagramSources(text: string): Set<string> {
  const sources = new Set<string>()
  if (!text.includes('```') && !text.includes('~~~')) return sources
  const blocks = new CodeBlocks()
  let diagram: string[] | undefined
  for (const written of text.split('\n')) {
    const line = blocks.next(written)
    if (line.kind === 'opening') diagram = /^mermaid(?:\s|$)/i.test(line.info) ? [] : undefined
    if (line.kind === 'code') diagram?.push(line.words)
    if (line.kind === 'closing' && diagram) sources.add(diagram.join('\n').trim())
  }
  return sources
}
