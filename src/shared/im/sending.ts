import { parseJson } from '../json.ts'
import { isRecord } from '../records.ts'
import { isBlank } from '../text/whitespace.ts'
import type { ImageBatch, ImFileRef, VideoDetails } from './fileBodies.ts'
import { type ImQuote, isSeq } from './quotes.ts'

const mostPrivateFiles = 104

/** What one message carries to the relay, over the socket or over HTTP. */
export interface ImSendArgs {
  id: string
  /** For groups and the chat of the user's own devices. */
  conv?: string
  /** The other person of a direct chat. */
  to?: string
  body?: string
  /** Missing for a text. */
  type?: 'code' | 'file' | 'location'
  fileId?: string
  voice?: { durationMs: number }
  video?: VideoDetails
  image?: { width: number; height: number }
  sticker?: { id: string }
  batch?: ImageBatch
  mentions?: readonly string[]
  quote?: ImQuote
}

export interface PrivateSendBody {
  id: string
  colleagueId?: string
  host?: string
  text?: string
  files?: readonly ImFileRef[]
  quote?: Pick<ImQuote, 'selectedText' | 'seq'>
}

/** The way of a message to an AI colleague or the assistant of a computer. */
export interface PrivateDelivery {
  account: string
  base: string
  /** Where the reply is checked, the conversation that it must name. */
  conv?: string
  path: '/app/im/assistant-private/send' | '/app/im/colleague-private/send'
  body: PrivateSendBody
}

type Part = { type: 'text'; body: string } | { type: 'file'; fileId: string }

function partsOf({ files = [], text = '' }: PrivateSendBody): Part[] {
  const names = files.map((file) => (typeof file === 'string' ? file : file.fileId))
  return [
    ...(isBlank(text) ? [] : [{ type: 'text' as const, body: text }]),
    ...names.map((fileId) => ({ type: 'file' as const, fileId })),
  ]
}

function isPart(message: Record<string, unknown>, part: Part) {
  if (message.type !== part.type || typeof message.body !== 'string') return false
  if (part.type === 'text') return message.body === part.body
  const file = parseJson(message.body)
  return part.fileId !== '' && isRecord(file) && file.fileId === part.fileId
}

/** Whether the relay has stored exactly what was sent to an assistant: the text first, then each file. */
export function validatePrivateSendReply(
  body: PrivateSendBody,
  conv: string | undefined,
  reply: unknown,
): boolean {
  if (!conv || !isRecord(reply) || reply.ok !== true || reply.conv !== conv) return false
  const { messages } = reply
  const parts = partsOf(body)
  const isComplete = Array.isArray(messages) && parts.length > 0 && messages.length === parts.length
  if (!isComplete || (body.files?.length ?? 0) > mostPrivateFiles) return false
  const ids = new Set<string>()
  let last = 0
  return messages.every((message: unknown, at) => {
    if (!isRecord(message) || !isSeq(message.seq) || message.seq <= last) return false
    if (typeof message.id !== 'string' || !message.id || ids.has(message.id)) return false
    ids.add(message.id)
    last = message.seq
    return (message.conv === undefined || message.conv === conv) && isPart(message, parts[at]!)
  })
}
