import { oneLine } from '../text/whitespace.ts'

const opening = '[引用] '
const snippetLimit = 200
const speakers = { user: '我', assistant: '你' } as const

/** An earlier message of the conversation that the user refers to. */
export interface Quote {
  role: 'user' | 'assistant'
  text: string
}

export function quoteSnippet(text: string): string {
  const line = oneLine(text)
  return line.length > snippetLimit ? `${line.slice(0, snippetLimit)}…` : line
}

/** Keeps the lines of a message with locations, so that the quote shows them too. */
export const locationQuoteText = (text: string) =>
  text
    .trim()
    .split('\n')
    .map((line) => (line === '---' ? '———' : line))
    .join('\n')

export const formatQuotedText = ({ role, text }: Quote, body: string) =>
  `${opening}${speakers[role]}:${text}\n---${body && `\n${body}`}`

export function parseQuotedText(text: string): { quote?: Quote; body: string } {
  if (typeof text !== 'string' || !text.startsWith(opening)) return { body: text }
  const separator = text.indexOf('\n---\n')
  if (separator < 0 && !text.endsWith('\n---')) return { body: text }
  const quoted = text.slice(opening.length, separator < 0 ? -'\n---'.length : separator)
  const role = quoted.startsWith('我:') ? 'user' : quoted.startsWith('你:') ? 'assistant' : undefined
  if (!role) return { body: text }
  return {
    quote: { role, text: quoted.slice(2) },
    body: separator < 0 ? '' : text.slice(separator + '\n---\n'.length),
  }
}

/** Takes off every quote around a text; the outermost comes first. */
export function unwrapQuotes(text: string): { quotes: Quote[]; body: string } {
  const quotes: Quote[] = []
  let { quote, body } = parseQuotedText(text)
  while (quote) {
    quotes.push(quote)
    ;({ quote, body } = parseQuotedText(body))
  }
  return { quotes, body }
}
