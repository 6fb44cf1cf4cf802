import { ByteBudgetLru } from '#shared/ByteBudgetLru.ts'
import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import type { ChatWindow, TranscriptWindow } from './transcriptWindow.ts'

/** A conversation as it was last drawn, so that it is there at once when it is opened again. */
export interface CachedTranscript {
  record: TranscriptWindow
  window: ChatWindow
  shownCount: number
  archiveTotal: number
  /** Sent messages that reached the computer, and that its transcript doesn't have yet. */
  arrived?: readonly Proposal[]
}

/** What the phone shows of a turn before the computer has it in the transcript. */
export interface Proposal {
  messages: readonly SessionMessage[]
  /** The message that the user wrote anew: it and all after it are out of sight. */
  replaces?: string
  /** Confirmed when the user sent it; only what comes after them can be it. Unknown before the first answer. */
  knownIds?: ReadonlySet<string>
}

const transcriptCacheBudget = 24 * 1024 * 1024
const messageOverheadBytes = 128
const opaqueBlockBytes = 256

/** Keeps the conversations used last, up to a budget for each world. */
export class TranscriptCache extends ByteBudgetLru<CachedTranscript> {
  constructor(budgetBytes = transcriptCacheBudget) {
    super({ sizeOf: ({ window }) => messagesSize(window.messages), bucketOf: worldOfCacheKey, budgetBytes })
  }

  override set(key: string, { window, ...others }: CachedTranscript) {
    const messages = window.messages.map(stripRefetchableImages)
    super.set(key, { ...others, window: { ...window, messages } })
  }
}

export const transcriptWindowCache = new TranscriptCache()

/** Names a conversation in the caches of this phone. */
export const transcriptCacheKey = (
  account: string | undefined,
  host: string | undefined,
  world: string,
  sessionId: string,
) => [account ?? '', host ?? '', world, sessionId].join('|')

function worldOfCacheKey(key: string) {
  return key.split('|')[2] ?? ''
}

/** The bytes of an image are left out when its file on the computer can be read again. */
function stripRefetchableImages(message: SessionMessage): SessionMessage {
  const isReadable = (part: SessionMessagePart) =>
    part.type === 'image' && Boolean(part.dataBase64) && Boolean(part.source)
  if (!message.content.some(isReadable)) return message
  const content = message.content.map((part) => (isReadable(part) ? { ...part, dataBase64: '' } : part))
  return { ...message, content: content as SessionMessagePart[] }
}

/** What the messages take up, about; their texts are only measured. */
const messagesSize = (messages: readonly SessionMessage[]) =>
  messages
    .flatMap(({ content }) => content)
    .reduce((sum, part) => sum + partSize(part), messageOverheadBytes * messages.length)

function partSize(part: SessionMessagePart) {
  switch (part.type) {
    case 'text':
    case 'reasoning':
      return part.text.length
    case 'image':
      return part.dataBase64.length
    case 'tool_use':
      return Object.values(part.input).reduce<number>(
        (sum, value) => sum + (typeof value === 'string' ? value.length : 0),
        0,
      )
    case 'tool_result':
      return (part.images ?? []).reduce((sum, { dataBase64 }) => sum + dataBase64.length, part.content.length)
    default:
      return opaqueBlockBytes
  }
}
