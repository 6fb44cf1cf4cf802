import { filledText, isRecord } from '#shared/records.ts'
import { authOf, ChatApiError, type ChatSignIn, hostedChatRequest, isRenewed } from './hostedChatRequest.ts'
import {
  createdTopChatSessionId,
  parseTopChatMemories,
  parseTopChatSession,
  parseTopChatSessions,
  type TopChatImage,
} from './records.ts'

interface OutgoingTopChat {
  text: string
  images: readonly TopChatImage[]
  model: string
}

const sessionsPath = '/app/chat/sessions'
const memoriesPath = '/app/chat/memories'
/** Pictures are a part of chats and messages, and slow lines need long for them. */
export const picturesTimeoutMs = 120_000

/** What the relay's chat can be asked; each fails with a `ChatApiError`. */
export class HostedChatApi {
  constructor(private readonly signIn: ChatSignIn) {}

  sessions = async () => parseTopChatSessions(await this.#ask('GET', sessionsPath))

  create = async () => createdTopChatSessionId(await this.#ask('POST', sessionsPath, {}))

  /** Nothing for an answer that is none. */
  session = async (id: string, timeoutMs?: number) =>
    parseTopChatSession(await this.#ask('GET', pathOf(id), undefined, timeoutMs))

  deleteSession = (id: string) => this.#ask('DELETE', pathOf(id))

  /** Answers with the id under which the message waits, empty if the relay tells none; nothing when it is replied to. */
  async send(id: string, { text, images, model }: OutgoingTopChat): Promise<{ queued?: string }> {
    const body = { text, ...(images.length > 0 && { images }), model }
    const timeoutMs = images.length > 0 ? picturesTimeoutMs : undefined
    const answer = await this.#ask('POST', pathOf(id, 'messages'), body, timeoutMs)
    return isRecord(answer) && answer.queued === true ? { queued: filledText(answer.id) ?? '' } : {}
  }

  rewrite = (id: string, message: string, change: { text: string; model: string }) =>
    this.#ask('PATCH', pathOf(id, 'messages', message), change)

  stop = (id: string) => this.#ask('POST', pathOf(id, 'stop'))

  rewriteQueued = (id: string, queued: string, text: string) =>
    this.#ask('PATCH', pathOf(id, 'queue', queued), { text })

  deleteQueued = (id: string, queued: string) => this.#ask('DELETE', pathOf(id, 'queue', queued))

  jump = (id: string, queued: string) => this.#ask('POST', pathOf(id, 'queue', queued, 'jump'))

  memories = async () => parseTopChatMemories(await this.#ask('GET', memoriesPath))

  deleteMemory = (id: string) => this.#ask('DELETE', `${memoriesPath}/${encodeURIComponent(id)}`)

  /** Opens the line on which the reply comes, from its beginning. */
  stream = async (id: string, signal: AbortSignal): Promise<Response> => {
    const { base, token } = authOf(this.signIn)
    const headers = { authorization: `Bearer ${token}`, accept: 'text/event-stream' }
    const reply = await fetch(`${base}${pathOf(id, 'stream')}?after=0`, { headers, signal })
    if (reply.ok) return reply
    if (reply.status === 401 && isRenewed(this.signIn, token)) return this.stream(id, signal)
    throw new ChatApiError(reply.status, `HTTP ${reply.status}`)
  }

  #ask = (method: 'DELETE' | 'GET' | 'PATCH' | 'POST', path: string, body?: object, timeoutMs?: number) =>
    hostedChatRequest(this.signIn, path, { method, body, timeoutMs })
}

const pathOf = (...parts: string[]) => [sessionsPath, ...parts.map(encodeURIComponent)].join('/')
