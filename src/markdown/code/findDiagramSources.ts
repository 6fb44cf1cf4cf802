import { type Fence, fenceOpenedBy, isFenceClosedBy, isFenceLeftBy } from '#shared/text/fences.ts'

const isDiagram = ({ info }: Fence) => /^mermaid(?:\s|$)/i.test(info)

/** The diagrams of a text whose code block is closed: one that is still being written stays code. */
export function findDiagramSources(text: string): Set<string> {
  const sources = new Set<string>()
  if (!text.includes('```') && !text.includes('~~~')) return sources
  let open: Fence | undefined
  let lines: string[] = []
  for (const line of text.split(/\r?\n/)) {
    if (open && isFenceLeftBy(open, line)) open = undefined
    if (!open) {
      open = fenceOpenedBy(line)
      lines = []
    } else if (isFenceClosedBy(open, line)) {
      if (isDiagram(open)) sources.add(lines.join('\n').trim())
      open = undefined
    } else if (isDiagram(open)) lines.push(line.slice(Math.min(open.indent, line.search(/[^ ]|$/))))
  }
  return sources
}
