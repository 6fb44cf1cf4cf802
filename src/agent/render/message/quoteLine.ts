import { extractLocations, placeName } from '#shared/text/locationBlocks.ts'
import { plainTextSummary } from '#shared/text/plainTextSummary.ts'
import type { Translate } from '#shared/text/translate.ts'
import { locationQuoteText, type Quote, quoteSnippet } from '#shared/transcript/quotes.ts'

const longest = 200
/** A heading within a text whose lines were joined. */
const headingMarks = / #{2,6} /g

/** A quoted text in one line: its words without marks, its places by their names. */
export function quotedWords(text: string): string {
  const { body, locations } = extractLocations(text)
  return [plainTextSummary(body.replace(headingMarks, ' '), longest), ...locations.map(placeName)]
    .filter(Boolean)
    .join(' · ')
}

/** Who said it, and what. */
export const quoteLine = ({ role, text }: Quote, tr: Translate) =>
  `${role === 'user' ? tr('我') : 'Pemberlo'}: ${quotedWords(text)}`

/** A message to refer to; one with places keeps them. */
export const quoteOf = (role: Quote['role'], text: string): Quote => ({
  role,
  text: extractLocations(text).locations.length ? locationQuoteText(text) : quoteSnippet(text),
})
