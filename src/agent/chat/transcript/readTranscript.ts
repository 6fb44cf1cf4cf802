import type { TranscriptWindow } from '#agent/mirror/transcriptWindow.ts'
import { isRecord } from '#shared/records.ts'
import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import type { ArchiveItem } from '../model.ts'

const roles: readonly unknown[] = ['user', 'assistant', 'tool'] satisfies SessionMessage['role'][]

const isPart = (part: unknown): part is SessionMessagePart => isRecord(part) && typeof part.type === 'string'

/** A message that can be drawn, whatever the computer wrote. It keeps its place in the transcript. */
function readMessage(value: unknown): SessionMessage {
  const fields = isRecord(value) ? value : {}
  const { id, role, content } = fields
  if (typeof id === 'string' && roles.includes(role) && Array.isArray(content) && content.every(isPart)) {
    return value as SessionMessage
  }
  const text = typeof content === 'string' && content ? [{ type: 'text' as const, text: content }] : []
  return {
    ...fields,
    id: typeof id === 'string' ? id : '',
    role: roles.includes(role) ? (role as SessionMessage['role']) : 'assistant',
    content: Array.isArray(content) ? content.filter(isPart) : text,
  }
}

const countOf = (value: unknown) =>
  Number.isSafeInteger(value) && Number(value) >= 0 ? Number(value) : undefined

/** The answer to a question for a session's transcript; nothing when there is no such session. */
export function readTranscript(reply: unknown): TranscriptWindow | undefined {
  if (!isRecord(reply)) return undefined
  const { id, messages, msgOffset, userTurnsBefore, revision } = reply
  return {
    ...reply,
    id: typeof id === 'string' ? id : '',
    messages: Array.isArray(messages) ? messages.map(readMessage) : [],
    msgOffset: countOf(msgOffset),
    userTurnsBefore: countOf(userTurnsBefore),
    revision: countOf(revision),
  }
}

/** A page of the archive; entries without a place follow the first one's. */
export function readArchive(
  reply: unknown,
  offset: number,
): { items: ArchiveItem[]; total: number } | undefined {
  if (!isRecord(reply)) return undefined
  const items = (Array.isArray(reply.items) ? reply.items : []).filter(isRecord).map((item, place) => ({
    ...(typeof item.id === 'string' && { id: item.id }),
    index: countOf(item.index) ?? offset + place,
    ts: typeof item.ts === 'number' ? item.ts : 0,
    role: typeof item.role === 'string' ? item.role : '',
    text: typeof item.text === 'string' ? item.text : '',
    ...(Array.isArray(item.content) && { content: item.content.filter(isPart) }),
    ...(typeof item.kind === 'string' && { kind: item.kind }),
  }))
  return { items, total: countOf(reply.total) ?? 0 }
}
