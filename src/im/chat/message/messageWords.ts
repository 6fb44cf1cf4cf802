import { tr } from '#i18n/locale.ts'
import { definedFields } from '#shared/definedFields.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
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
