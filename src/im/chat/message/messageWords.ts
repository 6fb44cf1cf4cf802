import { tr } from '#i18n/locale.ts'
import { sameAccount } from '#shared/account/names.ts'
import { definedFields } from '#shared/definedFields.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import { markdownPreview } from '#shared/im/markdownPreview.ts'
import { parseCodeBody } from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { recordItemPreview } from '#shared/im/previews.ts'
import { quoteMediaOf } from '#shared/im/quoteMedia.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'

const longestExcerpt = 60

/** What a message says, to be copied, read aloud or kept: never the notation in which it travels. */
export function wordsOf(message: ImMessage): string {
  const { body, type } = message
  if (type === 'code') return parseCodeBody(body)?.code ?? body
  if (type === 'location' || type === 'record' || type === 'file') return recordItemPreview(message, tr)
  return body
}

/** The quote with which the next message answers this one. */
export function quoteOfMessage(message: ImMessage): ImQuote {
  const { body, mediaExpired, mediaExpiresAt, sender, seq, type } = message
  const file = type === 'file' ? parseFileBody(body, tr) : undefined
  const excerpt = file
    ? file.name
    : type === 'code'
      ? `${tr('[代码]')} ${parseCodeBody(body)?.code ?? ''}`
      : wordsOf(message)
  return definedFields({
    seq,
    sender,
    excerpt: cutToUnits(excerpt, longestExcerpt),
    media: file && definedFields({ ...quoteMediaOf(file), mediaExpired, mediaExpiresAt }),
  })
}

/** Other apps cut and join the words that they quote in their own ways. */
const barely = (text: string) => text.replace(/[\s\p{P}\p{Sk}\p{Sm}]+/gu, '')

/** What a message quotes, as it was really said; nothing where it never was. */
export function quoteAsSaid(quote: ImQuote, said: ImMessage): ImQuote | undefined {
  const { excerpt, selectedText, seq } = quote
  if (!sameAccount(quote.sender, said.sender)) return undefined
  if (said.type === 'revoked') return quote
  const words = wordsOf(said)
  const isSaid = [words, markdownPreview(words)].some((text) => barely(text).includes(barely(excerpt)))
  if (selectedText) return isSaid ? { seq, sender: said.sender, excerpt } : undefined
  return isSaid || said.type !== 'text' ? quoteOfMessage(said) : undefined
}
