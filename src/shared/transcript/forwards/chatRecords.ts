/*
 * Reads chat records that were forwarded as one line of JSON between two markers. The frame and
 * the version are checked first, then items, records and quotes are read recursively, with one
 * budget shared by all levels. A failure at any level returns undefined, which travels up and
 * rejects the whole block. The reader of quoted media also serves quotes outside of records.
 */
import { definedFields } from '#shared/definedFields.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { unwrapPrivateImText } from '../envelopes/privateSession.ts'

const opening = '【IM记录 v1】\n'
const closing = '\n【IM记录结束】'
const textLimit = 1_000_000
const itemLimit = 2000
/**
 * Top-level items have depth 0, so records may nest eight deep and an entry at depth 9 is refused.
 */
const depthLimit = 8

const mediaKinds = ['image', 'video', 'file'] as const

export interface ChatQuoteMedia {
  kind: (typeof mediaKinds)[number]
  name: string
  /**
   * Quotes in the older text form have no id, only a name.
   */
  fileId?: string
}

/** The earlier chat message that a message answers. */
export interface ChatQuote {
  sender: string
  text: string
  media?: ChatQuoteMedia
}

/** A chat message, or a record of several that were forwarded as one. */
export interface ChatRecordItem {
  type?: string
  body: string
  sender?: string
  at?: number
  quote?: ChatQuote
  record?: ChatRecord
}

export interface ChatRecord {
  title: string
  items: ChatRecordItem[]
}

interface ChatRecordBlock {
  messages: ChatRecordItem[]
  /** What follows the record. */
  tail: string
  text: string
}

/** Reads the forwarded records at the start of a private message. One item that breaks a rule spoils them all. */
export function parseImRecordBlock(text: string, sessionId: string): ChatRecordBlock | undefined {
  // The limit covers the whole text with its envelope and is checked before any JSON is parsed.
  const payload = text.length <= textLimit ? unwrapPrivateImText(text, sessionId)?.body : undefined
  if (!payload?.startsWith(opening)) return undefined
  const jsonEnd = payload.indexOf('\n', opening.length)
  if (jsonEnd < 0 || !payload.startsWith(closing, jsonEnd)) return undefined
  const tail = payload.slice(jsonEnd + closing.length)
  const record = parseJson(payload.slice(opening.length, jsonEnd))
  // Text right behind the closing marker on the same line spoils the block. A tail keeps its
  // leading line break, which the caller has to remove.
  if ((tail && !tail.startsWith('\n')) || !isRecord(record) || record.version !== 1) return undefined
  const messages = readItems(record.messages, 0, { left: itemLimit })
  // Plain messages alone do not make a block; at least one at the top level must hold a record.
  if (!messages?.some((item) => item.record)) return undefined
  // A quote by Ann of "hi" answered with "ok" becomes her name, "hi", an empty line and "ok".
  // Nested records add nothing here beyond the body of their item.
  const texts = messages.map(({ quote, body }) =>
    quote ? `${quote.sender}：\n${quote.text}\n\n${body}` : body,
  )
  return { messages, tail, text: texts.join('\n\n') }
}

/** Counts the items that are read, whatever their level. */
interface Budget {
  left: number
}

function readItems(value: unknown, depth: number, budget: Budget): ChatRecordItem[] | undefined {
  if (!Array.isArray(value)) return undefined
  const items: ChatRecordItem[] = []
  for (const entry of value) {
    // The budget is one object handed down through all levels, so nested items count too: the
    // 2000th item passes and the next one fails. A counter for each list would let nesting
    // multiply the limit. An empty list is valid and costs nothing.
    const item = depth <= depthLimit && budget.left-- > 0 ? readItem(entry, depth, budget) : undefined
    if (!item) return undefined
    items.push(item)
  }
  return items
}

function readItem(value: unknown, depth: number, budget: Budget): ChatRecordItem | undefined {
  if (!isRecord(value)) return undefined
  const { type, body, sender, at } = value
  if (typeof body !== 'string' || !isOptionalText(type) || !isOptionalText(sender)) return undefined
  // Number.isFinite does not convert, so a time given as a string is refused, and so is null.
  if (at !== undefined && !Number.isFinite(at)) return undefined
  const quote = value.quote === undefined ? undefined : readQuote(value.quote)
  const record = type === 'record' ? readRecord(value.record, depth, budget) : undefined
  // A quote that is present but unreadable fails the item instead of vanishing from it, and an
  // item of type record needs a readable record.
  if ((value.quote !== undefined && !quote) || (type === 'record') !== (record !== undefined))
    return undefined
  // The reverse also holds: a record on an item of another type is an error.
  if (type !== 'record' && value.record !== undefined) return undefined
  return definedFields({ type, body, sender, at: at as number | undefined, quote, record })
}

const isOptionalText = (value: unknown): value is string | undefined =>
  value === undefined || typeof value === 'string'

function readRecord(value: unknown, depth: number, budget: Budget): ChatRecord | undefined {
  if (!isRecord(value) || typeof value.title !== 'string') return undefined
  const items = readItems(value.items, depth + 1, budget)
  return items && { title: value.title, items }
}

function readQuote(value: unknown): ChatQuote | undefined {
  if (!isRecord(value) || typeof value.sender !== 'string' || typeof value.text !== 'string') return undefined
  const media = readQuoteMedia(value.media)
  // Unreadable media rejects the quote and with it the block, whereas a quote in a plain message
  // only loses its media.
  if (value.media !== undefined && !media) return undefined
  return definedFields({ sender: value.sender, text: value.text, media })
}

/**
 * Builds a new object from the known fields, so extra ones are dropped. The id must be a string
 * but may be empty.
 */
export function readQuoteMedia(value: unknown): Required<ChatQuoteMedia> | undefined {
  if (!isRecord(value) || typeof value.name !== 'string' || typeof value.fileId !== 'string') return undefined
  const kind = mediaKinds.find((name) => name === value.kind)
  return kind && { kind, name: value.name, fileId: value.fileId }
}
