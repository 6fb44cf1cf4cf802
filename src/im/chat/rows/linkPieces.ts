/*
 * Cuts a text into plain and linked pieces, in order, and decides whether a text needs Markdown
 * for a formula or diagram. The strict patterns keep prices and escaped dollar signs from passing
 * as formulas.
 */
import { splitItmsServices } from '#markdown/parsing/itmsServices.ts'
import { isFormula } from '#markdown/parsing/prices.ts'
import { extractUrls, urlPattern } from '#shared/text/links.ts'

interface LinkPiece {
  text: string
  href?: string
}

/** A text cut at the links in it. */
export function linkPieces(text: string): LinkPiece[] {
  return splitItmsServices(text).flatMap((piece) => {
    // Already settled by the first cut, so these aren't searched for web links again.
    if (piece.href || piece.protected) return { text: piece.text, ...(piece.href && { href: piece.href }) }
    const pieces: LinkPiece[] = []
    let end = 0
    for (const { 0: match, index } of piece.text.matchAll(urlPattern)) {
      const [url] = extractUrls(match, 1)
      if (!url) continue
      if (index > end) pieces.push({ text: piece.text.slice(end, index) })
      pieces.push({ text: url, href: url })
      // Moves on by the url, not the match, which may be longer. With a match of 20 characters at
      // 4 and a url of 19, end is 23 and the last character stays as text.
      end = index + url.length
    }
    if (end < piece.text.length) pieces.push({ text: piece.text.slice(end) })
    return pieces
  })
}

const displayMath = /(?:^|[^\\$])\$\$(?:[^\s$]|[ \t]*\n)[\s\S]*?\$\$/
/**
 * The closing dollar is only looked at, not consumed, so it can still open the next candidate.
 */
const inlineMath = /\$([^\d\s$][^\n$]*)(?=\$(.{0,2}))/g

const holdsInlineMath = (text: string) =>
  [...text.matchAll(inlineMath)].some(({ 1: formula = '', 2: after = '', index }) => {
    // Empty at the start of the text, which passes the check below.
    const before = text.charAt(index - 1)
    return !/[\\$]/.test(before) && !/^[\d$]/.test(after) && isFormula(before, formula, after)
  })

/**
 * The fence may be indented by blanks but must begin its line.
 */
const diagram = /^[ \t]*(?:```|~~~)mermaid\b/im

/** Whether a person's text holds a formula or a diagram, for which it is drawn as Markdown. */
export const hasFormulaOrDiagram = (text: string) =>
  (text.includes('$') && (displayMath.test(text) || holdsInlineMath(text))) || diagram.test(text)
