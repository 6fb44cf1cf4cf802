import { guardSigns } from '#shared/text/ordinarySigns.ts'

export const codeFence = /^[ \t]*(?:`{3}|~{3})/m
/** A bullet, a number, a rule or the like, before the words that come after it. */
const onlyMarks = /^(?:[-*+_=#|:`~$ \t]*|(?:[-*+]|\d{1,9}[.)]?)(?: \[[ x]?\]?)?)$/i
const tableHead = /^\s*(\|[^\n]*)(?:\n[|: \t-]*)?$/
/** So long an address may be that is still being written. */
const longestEnd = 1000

/**
 * The end of a growing block as what it is about to become, so that no marks flash up as text: a link without its
 * address, bold words that are closed already, a table from its first cell on.
 */
export function readAhead(source: string): string {
  const lineStart = source.lastIndexOf('\n') + 1
  const line = source.slice(lineStart)
  const isMarks = line !== '' && onlyMarks.test(line.replace(/^[ \t>]+/, '').trimEnd())
  if (isMarks && !source.trimStart().includes('\n')) return ''
  if (codeFence.test(source)) return source
  const head = tableHead.exec(source)?.[1]
  if (head) return `${closed(head)}\n${'|-'.repeat(cellsIn(head))}|`
  return source.slice(0, lineStart) + (isMarks ? '' : closed(line))
}

const cellsIn = (row: string) =>
  row
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|').length

function closed(line: string): string {
  const text = withoutHalfLink(line)
  const pieces = text.split('`')
  const words = pieces.filter((_, piece) => piece % 2 === 0).join('')
  const hasOpenCode = pieces.length % 2 === 0
  const hasOpenBold = (guardSigns(words).match(/\*\*/g) ?? []).length % 2 === 1
  const code = hasOpenCode ? (text.endsWith('`') ? text.slice(0, -1) : `${text}\``) : text
  if (!hasOpenBold) return code.replace(/(^|[^*])\*$/, '$1')
  return code.endsWith('**') ? code.slice(0, -2) : `${code.trimEnd().replace(/\*$/, '')}**`
}

function withoutHalfLink(line: string): string {
  const end = line
    .slice(-longestEnd)
    .replace(/!\[[^\]]*(?:\](?:\([^)]*)?)?$/, '')
    .replace(/(\[[^\]]*\]\()[^)]*$/, '$1)')
    .replace(/<(?:br?\s*\/?)?$/i, '')
  return line.slice(0, -longestEnd) + end
}
