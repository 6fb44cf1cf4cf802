import { findMentions, type Person } from '#shared/im/mentions.ts'
import { extractUrls, urlPattern } from '#shared/text/links.ts'

export interface TextPiece {
  kind: 'text' | 'link' | 'mention'
  text: string
}

const anyCase = new RegExp(urlPattern, 'giu')

const linksIn = (text: string) =>
  [...text.matchAll(anyCase)].flatMap(({ 0: match, index }) => {
    // The scheme may be written in capitals.
    const scheme = match.slice(0, match.indexOf(':'))
    const [url] = extractUrls(scheme.toLowerCase() + match.slice(scheme.length), 1)
    return url ? [{ kind: 'link' as const, start: index, end: index + url.length }] : []
  })

/** A text cut at the addresses and the names of people in it. */
export function textPieces(text: string, recipients: readonly Person[], withLinks: boolean): TextPiece[] {
  const links = withLinks ? linksIn(text) : []
  const mentions = findMentions(text, recipients)
    .filter(({ end, start }) => !links.some((link) => start < link.end && end > link.start))
    .map(({ end, start }) => ({ kind: 'mention' as const, start, end }))
  const pieces: TextPiece[] = []
  let from = 0
  for (const { end, kind, start } of [...links, ...mentions].sort((a, b) => a.start - b.start)) {
    if (start > from) pieces.push({ kind: 'text', text: text.slice(from, start) })
    pieces.push({ kind, text: text.slice(start, end) })
    from = end
  }
  if (from < text.length) pieces.push({ kind: 'text', text: text.slice(from) })
  return pieces
}
