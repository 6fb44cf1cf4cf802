import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

/** A row of the list of chats. */
export interface TopChatSessionRow {
  id: string
  title?: string
  updatedAt?: number
  /** A reply is being written. */
  running?: boolean
}

export type TopChatImage =
  | { type: 'image'; mediaType: string; dataBase64: string }
  /** An address on the web. */
  | { type: 'image'; source: string }

type TopChatPart =
  | { type: 'text'; text: string }
  | TopChatImage
  | { type: 'thinking'; text: string }
  /** Of what a tool brought only the pictures are shown. */
  | { type: 'tool_result'; images: TopChatImage[] }

export interface TopChatMessage {
  /** "local-…" as long as the relay hasn't told its own. */
  id: string
  role: 'user' | 'assistant' | 'tool'
  createdAt?: number
  content: TopChatPart[]
}

/** A message that waits for the end of the reply before it. */
export interface TopChatQueued {
  id: string
  text: string
  imageCount: number
  model?: string
  createdAt?: number
}

export interface TopChatSession {
  id: string
  title?: string
  messages: TopChatMessage[]
  running: boolean
  /** Of the last event of the run. */
  lastSeq?: number
  queued: TopChatQueued[]
}

/** Something that the model keeps in mind about the user. */
export interface TopChatMemory {
  id: string
  content: string
  createdAt?: number
}

/** Reads the list of chats, which comes alone or under its name. */
export const parseTopChatSessions = (reply: unknown): TopChatSessionRow[] =>
  readRows(isRecord(reply) ? reply.sessions : reply, (row) => {
    if (!isRecord(row)) return undefined
    const { title, updatedAt, running } = row
    const id = filledText(row.id)
    return id === undefined
      ? undefined
      : definedFields({
          id,
          title: givenName(title),
          updatedAt: finiteNumber(updatedAt),
          running: running === true || undefined,
        })
  })

/** A session comes alone or under its name, too. */
const sessionIn = (reply: unknown) => {
  const record = isRecord(reply) ? reply : {}
  return record.id === undefined && isRecord(record.session) ? record.session : record
}

export const createdTopChatSessionId = (reply: unknown) => filledText(sessionIn(reply).id)

export function parseTopChatSession(reply: unknown): TopChatSession | undefined {
  const { id, title, messages, running, lastSeq, seq, queued } = sessionIn(reply)
  if (typeof id !== 'string' || !id) return undefined
  return definedFields({
    id,
    title: givenName(title),
    messages: readRows(messages, readTopChatMessage),
    running: running === true,
    lastSeq: finiteNumber(lastSeq) ?? finiteNumber(seq),
    queued: readRows(queued, readQueued),
  })
}

const readQueued = (row: unknown): TopChatQueued | undefined => {
  if (!isRecord(row)) return undefined
  const { text, imageCount, model, createdAt } = row
  const id = filledText(row.id)
  return id === undefined
    ? undefined
    : definedFields({
        id,
        text: typeof text === 'string' ? text : '',
        imageCount: finiteNumber(imageCount) ?? 0,
        model: filledText(model),
        createdAt: finiteNumber(createdAt),
      })
}

const roles = ['user', 'assistant', 'tool'] as const

/** Nothing for what isn't shown. */
export function readTopChatMessage(row: unknown): TopChatMessage | undefined {
  if (!isRecord(row)) return undefined
  const { id, content, createdAt } = row
  const role = roles.find((known) => known === row.role)
  if (typeof id !== 'string' || !id || !role) return undefined
  return definedFields({
    id,
    role,
    createdAt: finiteNumber(createdAt),
    content: readRows(content, readPart),
  })
}

function readPart(part: unknown): TopChatPart | undefined {
  if (!isRecord(part)) return undefined
  const { type, text, images } = part
  if (type === 'image') return readImage(part)
  if (type === 'tool_result') return { type, images: readRows(images, readImage) }
  return (type === 'text' || type === 'thinking') && typeof text === 'string' ? { type, text } : undefined
}

function readImage(image: unknown): TopChatImage | undefined {
  if (!isRecord(image)) return undefined
  const { mediaType, dataBase64, source } = image
  if (typeof dataBase64 === 'string' && dataBase64) {
    const isPicture = typeof mediaType === 'string' && /^image\/[\w.+-]+$/.test(mediaType)
    return { type: 'image', mediaType: isPicture ? mediaType : 'image/png', dataBase64 }
  }
  return typeof source === 'string' && /^https?:\/\//i.test(source) ? { type: 'image', source } : undefined
}

export const parseTopChatMemories = (reply: unknown): TopChatMemory[] =>
  readRows(isRecord(reply) ? reply.memories : undefined, (row) => {
    if (!isRecord(row)) return undefined
    const { content, createdAt } = row
    const id = filledText(row.id)
    return id === undefined
      ? undefined
      : definedFields({
          id,
          content: typeof content === 'string' ? content : '',
          createdAt: finiteNumber(createdAt),
        })
  })

/** What a message says, one part below the other. */
export const textOfTopChat = ({ content }: Pick<TopChatMessage, 'content'>) =>
  content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n')

/** Whether a message can be rewritten: the relay has to know it. */
export const isEditable = ({ id, role }: TopChatMessage) => role === 'user' && !id.startsWith('local-')
