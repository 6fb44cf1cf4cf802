interface OpenFence {
  run: string
  indent: number
  /** The lines of a diagram; other code isn't collected. */
  lines?: string[]
}

/** The diagrams of a text whose code block is closed: one that is still being written stays code. */
export function findDiagramSources(text: string): Set<string> {
  const sources = new Set<string>()
  if (!text.includes('```') && !text.includes('~~~')) return sources
  let open: OpenFence | undefined
  for (const line of text.split(/\r?\n/)) {
    if (!open) open = openedBy(line)
    else if (isClosedBy(open, line)) {
      if (open.lines) sources.add(open.lines.join('\n').trim())
      open = undefined
    } else open.lines?.push(line.slice(Math.min(open.indent, line.search(/[^ ]|$/))))
  }
  return sources
}

function openedBy(line: string): OpenFence | undefined {
  const [, indent = '', run, info = ''] = /^( {0,3})(`{3,}|~{3,})[ \t]*([^ \t]*)/.exec(line) ?? []
  if (!run) return undefined
  return { run, indent: indent.length, ...(info.toLowerCase() === 'mermaid' && { lines: [] }) }
}

function isClosedBy({ run }: OpenFence, line: string) {
  const closing = /^ {0,3}(`{3,}|~{3,})\s*$/.exec(line)?.[1]
  return closing !== undefined && closing[0] === run[0] && closing.length >= run.length
}
