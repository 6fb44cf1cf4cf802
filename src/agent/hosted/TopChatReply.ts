import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { RecentIds } from '#shared/RecentIds.ts'
import type { HostedChatApi } from './HostedChatApi.ts'
import type { HostedChatView } from './HostedChatView.ts'
import { LiveReply } from './LiveReply.ts'
import type { TopChatStreamEvent } from './readChatStream.ts'
import { readTopChatMessage, type TopChatMessage, type TopChatSession, textOfTopChat } from './records.ts'
import { TopChatStream } from './TopChatStream.ts'

/** The chat in sight, as its reply sees it. */
interface Chat {
  snapshot: () => HostedChatView
  show: (changes: Partial<HostedChatView>) => void
  tell: (error: string, isPassing?: boolean) => void
  add: (message: TopChatMessage) => void
  isInSight: (chat: { id: string }) => boolean
  /** The same reply is still the last one that was begun. */
  sameReply: () => () => boolean
  /** Tells whether the chat has come. */
  reread: (id: string, attachIfRunning?: boolean) => Promise<boolean>
  expectReply: (id: string) => void
  scheduleTopChatReload: (id: string) => void
  loadTopChatSession: (id: string, attachIfRunning?: boolean) => Promise<TopChatSession | undefined>
  loadTopChatSessions: () => Promise<unknown>
}

interface Parts {
  api: HostedChatApi
  clock: Clock
  /** Reads a new message to whoever wants that. */
  readAloud: (text: string) => void
}

export const localId = () => `local-${randomId()}`

/** The reply that is being written in the chat in sight. */
export class TopChatReply {
  readonly #live = new LiveReply()
  readonly #stream: TopChatStream
  readonly #readAloud = new RecentIds()

  constructor(
    private readonly chat: Chat,
    private readonly parts: Parts,
  ) {
    this.#stream = new TopChatStream({
      clock: parts.clock,
      open: parts.api.stream,
      isWanted: (id) => chat.isInSight({ id }) && chat.snapshot().isRunning,
      begun: this.clear,
      take: this.handleTopChatEvent,
      reload: async (id) => {
        const session = await chat.loadTopChatSession(id, false)
        return session?.running ? session.lastSeq : undefined
      },
      gaveUp: (id, why) => {
        chat.show({ isRunning: false })
        if (why) chat.tell(why, true)
        else void chat.reread(id, false)
      },
    })
  }

  /** The same object for as long as one reply is followed. */
  get line() {
    return this.#stream.line
  }

  attachTopChatStream = (id: string, lastSeen: number) => void this.#stream.attachTopChatStream(id, lastSeen)

  /** Follows it no further; the relay writes on. */
  leave = () => this.#stream.cancel()

  clear = () => {
    this.#live.clear()
    this.chat.show(this.#live.view)
  }

  /** The reply has come to its end, or should have. */
  async finishTopChatRun(id: string) {
    const { chat } = this
    this.#live.clearTools()
    chat.show({ isRunning: false, ...this.#live.view })
    const isSameReply = chat.sameReply()
    const isRead = await chat.reread(id)
    if (chat.isInSight({ id }) && isSameReply()) {
      const { isRunning, liveText, queued } = chat.snapshot()
      // What has come stays in sight, though the relay can't be asked for it.
      if (!isRead && liveText) chat.add(this.#localReply(liveText))
      this.clear()
      if (!isRunning && queued.length > 0) chat.expectReply(id)
    }
    await chat.loadTopChatSessions()
  }

  #localReply = (text: string): TopChatMessage => ({
    id: localId(),
    role: 'assistant',
    createdAt: this.parts.clock.now(),
    content: [{ type: 'text', text }],
  })

  /** Takes what the relay tells of the reply; true for its end. */
  handleTopChatEvent = (id: string, event: TopChatStreamEvent['event'], isNew: boolean): boolean => {
    const { chat } = this
    if (this.#live.take(event)) chat.show(this.#live.view)
    else if (event.type === 'message-complete') this.#takeMessage(id, event, isNew)
    else if (event.type === 'queue-changed') chat.scheduleTopChatReload(id)
    else if (event.type === 'error') {
      const { message } = event
      chat.tell(typeof message === 'string' && message ? message : tr('运行失败'))
    } else if (event.type === 'done') {
      void this.finishTopChatRun(id)
      return true
    }
    return false
  }

  #takeMessage(id: string, event: TopChatStreamEvent['event'], isNew: boolean) {
    const { chat } = this
    const { liveText, messages } = chat.snapshot()
    const told = readTopChatMessage(event.message)
    const isWhole = event.truncated !== true
    if (!messages.some((message) => message.id === told?.id)) {
      // What has come stays in sight until the rest of it is fetched.
      const message = (isWhole && told) || (liveText ? this.#localReply(liveText) : undefined)
      if (message && message.role !== 'user') {
        chat.add(message)
        if (isWhole) this.#read(message, isNew)
      }
      if (!isWhole) chat.scheduleTopChatReload(id)
    }
    this.clear()
  }

  #read(message: TopChatMessage, isNew: boolean) {
    const text = textOfTopChat(message)
    if (isNew && text && !this.#readAloud.has(message.id)) this.parts.readAloud(text)
    this.#readAloud.add(message.id)
  }
}
