/*
 * Turns Markdown into one capped line by a series of replacements instead of parsing it. Fences,
 * rules, images and links go first, then emphasis, then the marks at line starts. Only after that
 * are the lines joined, since those patterns need the line breaks.
 */
import { firstCodePoints } from './codePoints.ts'
import { withoutMarks } from './ordinarySigns.ts'
import { oneLine } from './whitespace.ts'

/**
 * Allows one level of brackets inside the target, so "(a_(1).png)" is taken whole instead of
 * ending at the first closing bracket.
 */
const linkTarget = String.raw`\([^()\n]*(?:\([^()\n]*\)[^()\n]*)*\)`
const image = new RegExp(String.raw`!\[([^[\]]*)\]${linkTarget}`, 'g')
/**
 * Has to run after the image pattern: a label may hold no square brackets, so a linked image
 * matches only once the image has shrunk to its own label.
 */
const link = new RegExp(String.raw`\[([^[\]]*)\]${linkTarget}`, 'g')

/** Markdown as one line of plain text. */
export function plainTextSummary(text: unknown, max = 80): string {
  const line = oneLine(withoutMarks(String(text ?? ''), plainWords))
  const start = firstCodePoints(line, max)
  return start === line ? line : `${start.trimEnd()}…`
}

const plainWords = (text: string) =>
  withoutLineMarks(
    withoutEmphasis(
      text
        .replace(/^[ \t]*(?:```|~~~).*$/gm, '')
        .replace(/^[ \t]*(?:[-*_][ \t]*){3,}$/gm, '')
        .replace(image, '$1')
        .replace(link, '$1'),
    ),
  )

function withoutEmphasis(text: string): string {
  // Double markers go before single ones, whose patterns refuse a marker that touches another of
  // its kind.
  const strong = withoutPairs(withoutPairs(text, '**'), '__')
  const plain = strong
    .replace(/(^|[^\w*])\*(?=\S)([^*\n]*[^*\s])\*(?![\w*])/g, '$1$2')
    .replace(/(^|[^\w])_(?=\S)([^_\n]*[^_\s])_(?!\w)/g, '$1$2')
  return withoutPairs(plain, '~~').replace(/(^|[^`])`+([^`\n]+)`+/g, '$1$2')
}

/** Takes away pairs of a marker that stand right against the text between them. */
function withoutPairs(text: string, marker: string): string {
  let rest = ''
  let copied = 0
  let opening = text.indexOf(marker)
  while (opening >= 0) {
    const start = opening + marker.length
    if (/\S/.test(text[start] ?? ' ')) {
      const end = closingAt(text, marker, start + 1)
      // A later opening would search a shorter rest and find no end either, so the remaining text
      // is kept as it is.
      if (end < 0) break
      rest += text.slice(copied, opening) + text.slice(start, end)
      copied = end + marker.length
      opening = text.indexOf(marker, copied)
    } else opening = text.indexOf(marker, opening + 1)
  }
  return rest + text.slice(copied)
}

function closingAt(text: string, marker: string, from: number): number {
  let at = text.indexOf(marker, from)
  while (at >= 0 && /\s/.test(text[at - 1]!)) at = text.indexOf(marker, at + 1)
  return at
}

const withoutLineMarks = (text: string) =>
  text
    .replace(/^[ \t]*#{1,6}[ \t]+/gm, '')
    .replace(/^[ \t]*(?:>[ \t]?)+/gm, '')
    .replace(/^[ \t]*(?:[-*+]|\d{1,3}[.)])[ \t]+/gm, '')
    .replace(/^[ \t]*(?:\|[ \t]*)?:?-{3,}:?[ \t]*(?:\|[ \t]*:?-{3,}:?[ \t]*)*(?:\|[ \t]*)?$/gm, '')
    .replaceAll('|', ' ')
