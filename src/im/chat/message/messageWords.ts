import { tr } from '#i18n/locale.ts'
import { messageForPeople } from '#markdown/messageForPeople.ts'
import { definedFields } from '#shared/definedFields.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import { markdownPreview } from '#shared/im/markdownPreview.ts'
import { parseCodeBody } from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { messagePreviewText, recordItemPreview } from '#shared/im/previews.ts'
import { quoteMediaOf } from '#shared/im/quoteMedia.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'
import { extractUrls } from '#shared/text/links.ts'
import { placesByName } from '#shared/text/locationBlocks.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { hasFormulaOrDiagram } from '../rows/linkPieces.ts'
import { isSelectable } from './isSelectable.ts'

const longestExcerpt = 60

/** What a message says, to be copied, read aloud or kept: never the notation in which it travels. */
export function wordsOf(message: ImMessage): string {
  const { body, type } = message
  if (type === 'code') return parseCodeBody(body)?.code ?? body
  if (type === 'location' || type === 'record' || type === 'file') return recordItemPreview(message, tr)
  return placesByName(messageForPeople(message).body)
}

/** What a message says on the clipboard, where a file is called by its name alone. */
export const copiedWords = (message: ImMessage): string =>
  (message.type === 'file' && parseFileBody(message.body, tr)?.name) || wordsOf(message)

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
const barely = (text: string) => text.replace(/[\s\p{P}\p{Sk}\p{Sm}\ufffd]+/gu, '')

/** Whether a message reads on every screen as it was written, so that whoever quotes other words makes them up. */
const isPlain = ({ agent, body, senderBot, type }: ImMessage) =>
  type === 'text' &&
  !agent &&
  !senderBot &&
  !hasFormulaOrDiagram(body) &&
  extractUrls(body, 1).length === 0 &&
  messagePreviewText(body, false, tr) === body

/** What a message quotes, as it was really said, and by whom; nothing where it never was. */
export function quoteAsSaid(quote: ImQuote, said: ImMessage): ImQuote | undefined {
  const { excerpt, selectedText, seq } = quote
  const { sender } = said
  if (said.type === 'revoked') return { ...quote, sender }
  if (!isSelectable(said)) return undefined
  const words = wordsOf(said)
  const ways = [words, markdownPreview(words)]
  // A part is shown to the letter: a dot can make a tenth of a sum.
  if (selectedText && ways.some((text) => oneLine(text).includes(oneLine(selectedText))))
    return { seq, sender, excerpt }
  const isSaid = ways.some((text) => barely(text).includes(barely(excerpt)))
  return isSaid || !isPlain(said) ? quoteOfMessage(said) : undefined
}
