import { collapseEmptyLines } from '#shared/text/whitespace.ts'
import { attributeOf, blockedImageClass, imageMark } from './cleanMailHtml.ts'
import { ItemNumbers } from './ItemNumbers.ts'
import { type Attribute, scanHtml } from './scanHtml.ts'

const blocks = new Set([
  ...['p', 'div', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'pre'],
  ...['section', 'article', 'header', 'footer', 'center', 'dt', 'dd', 'hr'],
])
const rows = new Set(['tr', 'li', 'table'])
const cells = new Set(['td', 'th'])
const struck = new Set(['s', 'strike', 'del'])

/** Where a block or a cell begins, and where a row begins or ends, until it is clear what parts the words there. */
const blockMark = '\r'
const cellMark = '\v'
const rowMark = '\f'

/** What a cleaned mail says, for quotes and previews; placeholders of pictures say nothing. */
export function htmlToPlainText(html: string) {
  const parts: string[] = []
  const numbers = new ItemNumbers()
  /** Elements of one kind in each other whose blanks and line breaks count. */
  const laidOut = { name: '', depth: 0 }
  let link: { address: string; from: number } | undefined
  let isPlaceholder = false
  /** Nothing has been said yet in an item of a list, or in small figures above the line. */
  let [isNewItem, isRaised] = [false, false]
  scanHtml(html, {
    text(_, value) {
      if (isPlaceholder) return
      if (isRaised && /^\d/.test(value) && /\d$/.test(parts.findLast(Boolean) ?? '')) parts.push('^')
      if (/\S/.test(value)) isNewItem = isRaised = false
      if (laidOut.depth > 0) parts.push(value.replace(/[\v\f\r]/g, '').replaceAll(' ', '\u00A0'))
      else parts.push(value.replace(/[ \t-\r]+/g, ' '))
    },
    open(name, attributes) {
      isPlaceholder =
        attributeOf(attributes, imageMark) !== undefined ||
        attributeOf(attributes, 'class')?.value === blockedImageClass
      if (laidOut.depth > 0 ? name === laidOut.name : isLaidOut(name, attributes)) {
        laidOut.name = name
        laidOut.depth++
      }
      isNewItem ||= name === 'li'
      isRaised ||= name === 'sup'
      if (name === 'br') parts.push('\n')
      if (blocks.has(name) && !isNewItem) parts.push(blockMark)
      if (struck.has(name)) parts.push('~~')
      if (rows.has(name)) parts.push(rowMark)
      if (cells.has(name)) parts.push(cellMark)
      if (name === 'a')
        link = { address: attributeOf(attributes, 'href')?.value.trim() ?? '', from: parts.length }
      parts.push(numbers.open(name, attributes))
      return undefined
    },
    close(name) {
      isPlaceholder = false
      numbers.close(name)
      if (laidOut.depth > 0 && name === laidOut.name) laidOut.depth--
      if (name === 'a' && link) {
        parts.push(addressBehind(parts.slice(link.from).join(''), link.address))
        link = undefined
      }
      if (struck.has(name)) parts.push('~~')
      if (rows.has(name)) parts.push(rowMark)
      if (blocks.has(name)) parts.push('\n')
    },
  })
  const text = parts.join('').replace(/[ \n\v\f\r]+/g, separatorOf)
  // A table may begin with an empty cell.
  const begun = text.replaceAll('\u00A0', ' ').replace(/^[ \n]+/, '')
  return collapseEmptyLines(begun).trimEnd()
}

const isLaidOut = (name: string, attributes: readonly Attribute[]) =>
  name === 'pre' || /white-space:\s*(?:pre|break)/i.test(attributeOf(attributes, 'style')?.value ?? '')

/** The address of a link behind its words, unless they say it. */
function addressBehind(words: string, target: string) {
  const address = target.replace(/^mailto:/i, '')
  const isSaid = words.includes('://') || words.includes(address.replace(/^https?:\/\/|\/$/gi, ''))
  return words.trim() && /^(?:https?|mailto):/i.test(target) && !isSaid ? ` <${address}>` : ''
}

/** What parts two words: lines, the cells between them, or a blank. */
function separatorOf(gap: string) {
  const rowEnd = gap.lastIndexOf(rowMark)
  const begunCells = gap.slice(rowEnd + 1).replace(/[^\v]/g, '').length
  if (rowEnd < 0)
    return '\t'.repeat(begunCells) || gap.replace(/[ \r]/g, '') || (gap.includes(blockMark) ? '\n' : ' ')
  // The lines of a cell end with its row.
  const rowStart = gap.indexOf(rowMark)
  const lines = rowStart === rowEnd ? gap.slice(0, rowStart).replace(/[^\n]/g, '') : ''
  return (lines || '\n') + '\t'.repeat(Math.max(0, begunCells - 1))
}
