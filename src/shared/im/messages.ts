import { isRecord } from '../records.ts'
import { isSeq } from './quotes.ts'

/** The types that the app knows; the relay may add others. */
type ImMessageType = 'text' | 'code' | 'file' | 'location' | 'record' | 'system' | 'revoke' | 'revoked'

/** One message of a conversation, as the relay tells it or as this phone is sending it. */
export interface ImMessage {
  /** Its place in the conversation, counted by the relay; 0 while it is on its way. */
  seq: number
  /** Chosen by the sender, and the same for every attempt to send it. */
  id: string
  sender: string
  type: ImMessageType | (string & {})
  body: string
  at: number
  /** What a message answers (`readQuote`), or what a system message is about. */
  quote?: Record<string, unknown>
  /** Written by an AI colleague or an assistant. */
  agent?: boolean
  agentId?: string
  /** The group's assistant that posted it. */
  bot?: string
  senderBot?: boolean
  /** The relay couldn't tell which message it answers. */
  quoteIntent?: 'unknown'
  /** The user has blocked its sender. */
  blocked?: boolean
  mediaExpired?: boolean
  mediaExpiresAt?: number
  /** Only while it is on its way. */
  local?: 'sending' | 'failed'
  error?: string
}

/** What the relay has added to its messages since stays with them. */
const unchecked = ['agentId', 'bot'] as const

/**
 * A message of the relay, or of the phone's copy of it. One without a place or an id is none; a field that isn't what
 * it should be is left out.
 */
export function readMessage(value: unknown): ImMessage | undefined {
  if (!isRecord(value) || !isSeq(value.seq) || typeof value.id !== 'string' || !value.id) return undefined
  const { sender, type, body, at, quote, mediaExpiresAt, local: _, error: __, ...rest } = value
  for (const name of unchecked) if (typeof rest[name] !== 'string') delete rest[name]
  return {
    ...rest,
    seq: value.seq,
    id: value.id,
    sender: typeof sender === 'string' ? sender : '',
    type: typeof type === 'string' && type ? type : 'text',
    body: typeof body === 'string' ? body : '',
    at: typeof at === 'number' && Number.isFinite(at) ? at : 0,
    ...(isRecord(quote) && { quote }),
    ...(typeof mediaExpiresAt === 'number' && { mediaExpiresAt }),
  }
}

export const readMessages = (list: readonly unknown[]): ImMessage[] =>
  list.map(readMessage).filter((message) => message !== undefined)
