const fence = /^\s*(?:`{3}|~{3}|\$\$)/m
/** A bullet, a number, a rule or the like, before the words that come after it. */
const onlyMarks = /^[ \t>]*(?:[-*+_=#|:`~$ \t]+|(?:[-*+]|\d{1,9}[.)]?)(?: \[[ x]?\]?)?)[ \t]*$/i
const tableHead = /^\s*(\|[^\n]*)(?:\n[|: \t-]*)?$/

/**
 * The end of a growing block as what it is about to become, so that no marks flash up as text: a link without its
 * address, bold words that are closed already, a table from its first cell on.
 */
export function readAhead(source: string): string {
  const lineStart = source.lastIndexOf('\n') + 1
  const line = source.slice(lineStart)
  const isOneLine = !source.trimStart().includes('\n')
  if (isOneLine && onlyMarks.test(line)) return ''
  if (fence.test(source)) return source
  const head = tableHead.exec(source)?.[1]
  if (head) return `${closed(head)}\n${'|-'.repeat(cellsIn(head))}|`
  return source.slice(0, lineStart) + (onlyMarks.test(line) ? '' : closed(line))
}

const cellsIn = (row: string) =>
  row
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|').length

function closed(line: string): string {
  const text = line
    .replace(/!\[[^\]]*(?:\](?:\([^)]*)?)?$/, '')
    .replace(/(\[[^\]]*\]\()[^)]*$/, '$1)')
    .replace(/<(?:br?\s*\/?)?$/i, '')
  const pieces = text.split('`')
  const words = pieces.filter((_, piece) => piece % 2 === 0).join('')
  const hasOpenCode = pieces.length % 2 === 0
  const hasOpenBold = (words.match(/\*\*/g) ?? []).length % 2 === 1
  const code = hasOpenCode ? (text.endsWith('`') ? text.slice(0, -1) : `${text}\``) : text
  if (!hasOpenBold) return code.replace(/(^|[^*])\*$/, '$1')
  return code.endsWith('**') ? code.slice(0, -2) : `${code.trimEnd().replace(/\*$/, '')}**`
}
