import type { Root } from 'mdast'

/** Only code may be longer than this without being cut. */
export const longestBlock = 32_000

/** Whether a line ends the code that such marks opened. */
export function closesFence(line: string, fence: string) {
  const run = line.trimEnd().replace(/^ {1,3}/, '')
  return run.length >= fence.length && run === fence[0]!.repeat(run.length)
}

/** A long text that is one block of code and nothing else: it needs no reading. */
export function longCode(text: string): Root | undefined {
  if (text.length <= longestBlock) return undefined
  const [head = '', ...lines] = text.trimEnd().split('\n')
  const [marks, indent = '', fence = ''] = /^( {0,3})(`{3,}|~{3,})/.exec(head) ?? []
  const info = head.slice(marks?.length).trim()
  if (!marks || (fence.startsWith('`') && info.includes('`'))) return undefined
  const end = lines.findIndex((line) => closesFence(line, fence))
  if (end >= 0 && end < lines.length - 1) return undefined
  const code = end < 0 ? lines : lines.slice(0, end)
  const value = code.map((line) => (line.startsWith(indent) ? line.slice(indent.length) : line)).join('\n')
  return { type: 'root', children: [{ type: 'code', lang: info.split(/\s/, 1)[0], value }] }
}
