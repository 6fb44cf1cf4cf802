/*
 * Decides in what form the body of a message is drawn, and whether that form sits in a bubble. The
 * type of the message chooses the parser; where the parser yields nothing, the later steps take
 * over and end in Markdown, a contact card or plain text. The bubble is then decided from the
 * finished content, not from the message.
 */
import { isMarkdownFormat } from '#shared/im/codeMessages.ts'
import { parseContactCard } from '#shared/im/contactCards.ts'
import { type FileMessageKind, fileKindOf, type ImFileBody, parseFileBody } from '#shared/im/fileBodies.ts'
import { isMediaExpired } from '#shared/im/mediaExpiry.ts'
import {
  type ChatRecordBody,
  parseCodeBody,
  parseLocationBody,
  parseRecord,
} from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { MapLocation } from '#shared/text/locationBlocks.ts'
import type { Translate } from '#shared/text/translate.ts'
import { isOnlyCards } from './textParts.ts'

export type MessageContent =
  | { kind: FileMessageKind; file: ImFileBody }
  | { kind: 'expired' }
  | { kind: 'record'; record: ChatRecordBody }
  | { kind: 'location'; place: MapLocation }
  | { kind: 'code'; code: string; lang?: string }
  | { kind: 'markdown'; text: string }
  | { kind: 'contact'; username: string }
  /** What a person wrote. */
  | { kind: 'text'; text: string }

/**
 * The file kinds share one arm of the union, so Extract with a single one of them, such as
 * 'image', would give never. They are spelled out here instead.
 */
export type ContentOf<Kind extends MessageContent['kind']> = Kind extends FileMessageKind
  ? { kind: Kind; file: ImFileBody }
  : Extract<MessageContent, { kind: Kind }>

/** What a message holds. A body that can't be read is shown as the text that it is. */
export function messageContent(message: ImMessage, now: number, tr: Translate): MessageContent {
  const { agent, body, senderBot, type } = message
  // This has to come before the parsing: the body of an expired picture can still be read and
  // would be drawn as an image.
  if ((type === 'file' || type === 'location') && isMediaExpired(message, now)) return { kind: 'expired' }
  // Only the type admits a body to its parser. A text that merely looks like the JSON of a record
  // stays a text.
  const record = type === 'record' ? parseRecord(body, tr) : undefined
  if (record) return { kind: 'record', record }
  const file = type === 'file' ? parseFileBody(body, tr) : undefined
  if (file) return { kind: fileKindOf(file), file }
  const place = type === 'location' ? parseLocationBody(body) : undefined
  if (place) return { kind: 'location', place }
  const code = type === 'code' ? parseCodeBody(body) : undefined
  if (code) {
    return isMarkdownFormat(code.lang ?? '')
      ? { kind: 'markdown', text: code.code }
      : { kind: 'code', ...code }
  }
  // What an AI or a bot writes never becomes a contact card, as it leaves here before the card is
  // looked for.
  if (agent || senderBot) return { kind: 'markdown', text: body }
  const username = parseContactCard(body)
  return username ? { kind: 'contact', username } : { kind: 'text', text: body }
}

/**
 * Markdown carries a text too, so it also loses its bubble when it consists of cards alone.
 */
const framed: ReadonlySet<string> = new Set(['expired', 'markdown', 'text'])

/** Whether it stands in a bubble; all else has a form of its own. */
export const isFramed = (content: MessageContent) =>
  framed.has(content.kind) && !('text' in content && isOnlyCards(content.text))
