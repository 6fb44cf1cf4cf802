/*
 * Cuts the text of a chat message into its numbered parts and takes from each part the message
 * that it quotes. A quote comes either as a line of JSON between two markers or in the older form
 * that describes a file. Text that fits none of these forms is kept unchanged as the body.
 */
import { definedFields } from '#shared/definedFields.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { type ChatQuote, type ChatQuoteMedia, readQuoteMedia } from './chatRecords.ts'

const quoteOpening = '【IM引用】\n'
const quoteClosing = '\n【主人本次消息】\n'

/** A chat message and the one that it answers. */
interface QuotingText {
  quote?: ChatQuote
  body: string
}

/** Puts a chat message apart that was delivered in several parts. */
export function splitImParts(text: string): QuotingText[] {
  const total = /^【IM 消息 \d+\/(\d+)】/.exec(text)?.[1]
  if (!total) return [parseImQuote(text)]
  const count = Number(total)
  // The line break after a header is only looked at, not consumed, so that a header on the very
  // next line is found as well.
  const headers = [...text.matchAll(/(?:^|\n)【IM 消息 (\d+)\/(\d+)】(?=\n|$)/g)].filter(
    (header) => header[2] === total,
  )
  // The message may itself contain lines that look like headers. It is cut only if they run from 1
  // to the total without gap or repeat, start the text and leave something after the last one.
  const isWhole =
    count > 1 &&
    Number.isSafeInteger(count) &&
    String(count) === total &&
    headers.length === count &&
    headers[0]?.index === 0 &&
    headers.every((header, at) => header[1] === String(at + 1)) &&
    !text.endsWith(headers.at(-1)![0])
  if (!isWhole) return [{ body: text }]
  // Adding 1 skips the line break after the header, and the next match starts at the line break
  // before its own header, so neither gets into the part.
  return headers.map((header, at) =>
    parseImQuote(text.slice(header.index + header[0].length + 1, headers[at + 1]?.index)),
  )
}

export function parseImQuote(text: string): QuotingText {
  return (text.startsWith(quoteOpening) ? readQuote(text) : readLegacyQuote(text)) ?? { body: text }
}

function readQuote(text: string): QuotingText | undefined {
  // The JSON has to fill exactly one line, so the closing marker must begin at the first line
  // break.
  const jsonEnd = text.indexOf('\n', quoteOpening.length)
  if (jsonEnd < 0 || !text.startsWith(quoteClosing, jsonEnd)) return undefined
  const quote = parseJson(text.slice(quoteOpening.length, jsonEnd))
  if (!isRecord(quote) || typeof quote.sender !== 'string' || typeof quote.text !== 'string') return undefined
  const media = readQuoteMedia(quote.media)
  // Media without a usable file id is left out, but the quote itself stays.
  return {
    quote: definedFields({
      sender: quote.sender,
      text: quote.text,
      media: media?.fileId ? media : undefined,
    }),
    body: text.slice(jsonEnd + quoteClosing.length),
  }
}

const legacyQuote =
  /^【引用 ([^】\r\n]{1,100})】[ \t]*\[(image|video|file)\](?:[ \t]*\r?\n|[ \t]*(?![ \t]))([^\r\n]{0,253}\.[a-z\d]{1,10})[ \t]*\((\d+(?:\.\d+)?[ \t]*(?:[KMG]i?)?B)\)[ \t]*\r?\n(.*)$/is

/** Quotes of files as older computers write them: the sender, the kind, the name and the size. */
function readLegacyQuote(text: string): QuotingText | undefined {
  const [, sender = '', kind = '', name = '', size = '', body = ''] = legacyQuote.exec(text) ?? []
  // The pattern lets names of up to 264 characters through, so the length is checked again. An
  // empty name means that nothing matched.
  if (!name || name.length > 255) return undefined
  const media: ChatQuoteMedia = { kind: kind.toLowerCase() as ChatQuoteMedia['kind'], name }
  return { quote: { sender, text: `${name} (${size})`, media }, body }
}
