import type { SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import type { ChatWindow, TranscriptWindow } from './transcriptWindow.ts'

/** A conversation as it was last drawn, so that it is there at once when it is opened again. */
export interface CachedTranscript {
  record: TranscriptWindow
  window: ChatWindow
  shownCount: number
  archiveTotal: number
}

const worldBudget = 24 * 1024 * 1024
const messageSize = 128
const otherPartSize = 256

/** Keeps the conversations used last, up to a budget for each world. */
export class TranscriptCache {
  readonly #entries = new Map<string, { transcript: CachedTranscript; size: number }>()

  constructor(private readonly budget = worldBudget) {}

  get(key: string): CachedTranscript | undefined {
    const entry = this.#entries.get(key)
    if (!entry) return undefined
    this.#entries.delete(key)
    this.#entries.set(key, entry)
    return entry.transcript
  }

  set(key: string, { window, ...others }: CachedTranscript) {
    const messages = window.messages.map(withoutReadableImages)
    const size = messages.reduce((sum, message) => sum + sizeOf(message), 0)
    this.#entries.delete(key)
    this.#entries.set(key, { transcript: { ...others, window: { ...window, messages } }, size })
    this.#shrink(key)
  }

  delete(key: string) {
    this.#entries.delete(key)
  }

  #shrink(kept: string) {
    const ofWorld = [...this.#entries].filter(([key]) => worldOf(key) === worldOf(kept))
    let total = ofWorld.reduce((sum, [, { size }]) => sum + size, 0)
    for (const [key, { size }] of ofWorld) {
      if (total <= this.budget || key === kept) return
      this.#entries.delete(key)
      total -= size
    }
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

const worldOf = (key: string) => key.split('|')[2]

/** The bytes of an image are left out when its file on the computer can be read again. */
function withoutReadableImages(message: SessionMessage): SessionMessage {
  const isReadable = (part: SessionMessagePart) =>
    part.type === 'image' && Boolean(part.dataBase64) && Boolean(part.source)
  if (!message.content.some(isReadable)) return message
  const content = message.content.map((part) => (isReadable(part) ? { ...part, dataBase64: '' } : part))
  return { ...message, content: content as SessionMessagePart[] }
}

const sizeOf = ({ content }: SessionMessage) =>
  content.reduce((sum, part) => sum + partSize(part), messageSize)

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
      return otherPartSize
  }
}
