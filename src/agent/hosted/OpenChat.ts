import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { Listeners } from '#shared/Listeners.ts'
import { RecentIds } from '#shared/RecentIds.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { HostedChatApi } from './HostedChatApi.ts'
import type { HostedChatView } from './HostedChatView.ts'
import { chatApiErrorText, hasStatus, isUnconfirmed } from './hostedChatRequest.ts'
import { LiveReply } from './LiveReply.ts'
import type { TopChatStreamEvent } from './readChatStream.ts'
import {
  readTopChatMessage,
  type TopChatMessage,
  type TopChatSession,
  type TopChatSessionRow,
  textOfTopChat,
} from './records.ts'
import { copiesIn, type LetterContent } from './SentLetters.ts'
import type { TopChatDrafts } from './TopChatDrafts.ts'
import { TopChatStream } from './TopChatStream.ts'

/** A chat as the user sees it: a new one gets its id with its first message. */
export interface Chat {
  id?: string
}

export interface OpenChatParts {
  account: string
  api: HostedChatApi
  clock: Clock
  drafts: TopChatDrafts
  storage: KeyValueStore
  /** Reads a new message to whoever wants that. */
  readAloud: (text: string) => void
  /** Calls back whenever what is shown may have grown old; the answer ends that. */
  onReturn: (listener: () => void) => () => void
  /** The relay is known; at the start of the app that can take a while. */
  isReady: () => boolean
}

const reloadSoonMs = 300
const noticeMs = 2500
const mostCopies = 8

export const topChatLastKey = (account: string) => `tovra.topchat.last.${account}`

const isSameText = (one: TopChatMessage, other: TopChatMessage) =>
  one.role === other.role && textOfTopChat(one).trim() === textOfTopChat(other).trim()

export const isSameChat = (one: Chat, other: Chat) =>
  one === other || (one.id !== undefined && one.id === other.id)

export const localId = () => `local-${randomId()}`

/** The chats of an account, with the one in sight and the reply that is being written in it. */
export class OpenChat extends Store<HostedChatView> {
  #chat: Chat
  readonly #live = new LiveReply()
  readonly #stream: TopChatStream
  /** The messages of the chats that were seen last, by their ids. */
  readonly #topChatMessageCache = new Map<string, readonly TopChatMessage[]>()
  readonly #deleted = new Set<string>()
  readonly #readAloud = new RecentIds()
  /** Problems of chats that weren't in sight. */
  readonly #untold = new Map<string, unknown>()
  readonly #loaded = new Listeners<[TopChatSession]>()
  /** How often a chat was asked for, and which answer is shown. */
  #loads = 0
  #shownLoad = 0
  /** What answers up to this one don't know yet: messages by their ids, endless for those on their way, and the run. */
  readonly #newerThan = new Map<string, number>()
  #runNewerThan = 0
  /** The chat in sight has come from the relay since it was opened. */
  #isRead = false
  #isSeen = false
  #hasEntered = false
  #hasChosenNew = false
  /** The error in sight ends by itself. */
  #isPassing = false
  #cancelNote = () => {}
  #soon: { chat: string; cancel: () => void } | undefined

  constructor(private readonly parts: OpenChatParts) {
    const id = parts.storage.get(topChatLastKey(parts.account))
    super({
      ...nothing,
      title: '',
      messages: [],
      composer: parts.drafts.of(id),
      ...(id && { id }),
    })
    this.#chat = id ? { id } : {}
    this.#stream = new TopChatStream({
      clock: parts.clock,
      open: parts.api.stream,
      isWanted: (chat) => this.#isSeen && this.isInSight({ id: chat }) && this.snapshot().isRunning,
      begun: () => this.clearLive(),
      take: this.handleTopChatEvent,
      reload: async (chat) => {
        const session = await this.loadTopChatSession(chat, false)
        return session?.running ? session.lastSeq : undefined
      },
      gaveUp: (chat, why) => {
        this.show({ isRunning: false })
        if (why) this.tell(why, true)
        void this.loadTopChatSession(chat, false).catch(() => {})
      },
    })
  }

  /** Calls back with each chat that has come from the relay. */
  readonly onLoaded = this.#loaded.add

  get chat() {
    return this.#chat
  }

  /** The same object for as long as one reply is followed. */
  get line() {
    return this.#stream.line
  }

  isInSight = (chat: Chat) => isSameChat(chat, this.#chat)

  show(changes: Partial<HostedChatView>) {
    this.change(changes)
  }

  /** Says what went wrong, until something else happens; what passes goes as soon as the relay answers again. */
  tell(error: string, isPassing = false) {
    this.#isPassing = isPassing
    this.change({ error })
  }

  fail(error: unknown, chat = this.#chat) {
    if (this.isInSight(chat))
      this.tell(chatApiErrorText(error), isUnconfirmed(error) || hasStatus(error, 401))
    else if (chat.id) this.#untold.set(chat.id, error)
  }

  /** Says something at the composer for a moment, or until the next note. */
  note(notice: string | undefined, ms = noticeMs) {
    this.#cancelNote()
    this.change({ notice })
    if (notice && Number.isFinite(ms))
      this.#cancelNote = this.parts.clock.after(ms, () => this.note(undefined))
  }

  clearLive() {
    this.#live.clear()
    this.change(this.#live.view)
  }

  loadTopChatSessions = async (): Promise<readonly TopChatSessionRow[]> => {
    await this.#list.refresh()
    return this.snapshot().sessions ?? []
  }

  readonly #list = new Reload(async ({ isOutdated }) => {
    const rows = await this.parts.api.sessions().catch(() => undefined)
    if (!rows || isOutdated()) return
    const known = rows.filter(({ id }) => !this.#deleted.has(id))
    this.change({ sessions: known.sort((one, other) => (other.updatedAt ?? 0) - (one.updatedAt ?? 0)) })
  })

  openTopChatSession = async (id: string) => {
    this.#turnTo({ id })
    const { sessions = [] } = this.snapshot()
    this.change({
      title: sessions.find((row) => row.id === id)?.title ?? '',
      messages: this.#topChatMessageCache.get(id) ?? [],
      isLoading: true,
    })
    const untold = this.#untold.get(id)
    this.#untold.delete(id)
    const chat = this.#chat
    await this.loadTopChatSession(id).catch((error) => {
      if (hasStatus(error, 404)) this.vanished(id)
      else if (chat === this.#chat) this.fail(error)
    })
    if (chat !== this.#chat) return
    this.change({ isLoading: false })
    if (untold) this.fail(untold)
  }

  newTopChat = () => {
    this.#hasChosenNew = true
    this.#turnTo({})
  }

  #turnTo(chat: Chat) {
    this.#rest()
    this.#chat = chat
    this.#isRead = false
    this.#live.clear()
    this.#remember()
    const { id } = chat
    this.change({ ...nothing, id, title: '', messages: [], composer: this.parts.drafts.of(id) })
  }

  #remember() {
    const { account, storage } = this.parts
    const key = topChatLastKey(account)
    if (this.#chat.id) storage.set(key, this.#chat.id)
    else storage.remove(key)
  }

  /** The relay knows the new chat now. */
  named(chat: Chat, id: string) {
    chat.id = id
    if (chat !== this.#chat) return
    this.#isRead = true
    this.#remember()
    this.parts.drafts.carry(undefined, id)
    this.change({ id, composer: this.parts.drafts.of(id) })
    this.setMessages(this.snapshot().messages)
  }

  isDeleted = ({ id }: Chat) => id !== undefined && this.#deleted.has(id)

  /** It has been deleted, here or elsewhere. */
  gone(id: string) {
    this.#deleted.add(id)
    this.#topChatMessageCache.delete(id)
    this.change({ sessions: this.snapshot().sessions?.filter((row) => row.id !== id) })
  }

  /** Reads a chat and, unless told otherwise, follows the reply that is being written in it. */
  loadTopChatSession = async (id: string, attachIfRunning = true): Promise<TopChatSession | undefined> => {
    const load = ++this.#loads
    const session = await this.parts.api.session(id)
    if (!session || !this.isInSight({ id })) return undefined
    if (load > this.#shownLoad) this.#take(session, load, attachIfRunning)
    return session
  }

  #take(session: TopChatSession, load: number, attachIfRunning: boolean) {
    this.#shownLoad = load
    this.#isRead = true
    const { id, lastSeq = 0, queued, running, title } = session
    this.change({ queued, ...(title && { title }), ...(this.#isPassing && { error: undefined }) })
    this.#isPassing = false
    this.setMessages(this.#withNewer(session.messages, load))
    this.#loaded.tell(session)
    if (load <= this.#runNewerThan) return
    if (running && attachIfRunning) this.attachTopChatStream(id, lastSeq)
    if (running || this.#isAnyLeaving()) return
    this.#live.clear()
    this.change({ isRunning: false, ...this.#live.view })
  }

  /** The answer with those messages that came while it was on its way. */
  #withNewer(answer: readonly TopChatMessage[], load: number) {
    const { messages } = this.snapshot()
    const arrived = answer.filter(({ id }) => !messages.some((message) => message.id === id))
    const newer = messages.filter(
      (message) =>
        (this.#newerThan.get(message.id) ?? 0) >= load &&
        !answer.some(({ id }) => id === message.id) &&
        !arrived.some((other) => isSameText(other, message)),
    )
    for (const [id, number] of this.#newerThan) if (number < load) this.#newerThan.delete(id)
    return [...answer, ...newer]
  }

  #isAnyLeaving = () => this.snapshot().messages.some(({ id }) => this.#newerThan.get(id) === Infinity)

  setMessages(messages: readonly TopChatMessage[]) {
    this.change({ messages })
    if (this.#chat.id && messages.length > 0) this.rememberTopChatMessages(this.#chat.id, messages)
  }

  rememberTopChatMessages(id: string, messages: readonly TopChatMessage[]) {
    const cache = this.#topChatMessageCache
    cache.delete(id)
    cache.set(id, messages)
    const [oldest] = cache.keys()
    if (cache.size > mostCopies && oldest !== undefined) cache.delete(oldest)
  }

  /** Shows a message that is on its way. */
  addLeaving(message: TopChatMessage) {
    this.#newerThan.set(message.id, Number.POSITIVE_INFINITY)
    this.setMessages([...this.snapshot().messages, message])
  }

  /** It waits, stands there under another id, or has come back. */
  removeLeaving(chat: Chat, id: string) {
    this.#newerThan.delete(id)
    const without = (messages: readonly TopChatMessage[]) => messages.filter((message) => message.id !== id)
    if (this.isInSight(chat)) this.setMessages(without(this.snapshot().messages))
    else if (chat.id) {
      const copy = this.#topChatMessageCache.get(chat.id)
      if (copy) this.#topChatMessageCache.set(chat.id, without(copy))
    }
  }

  /** The relay has begun to reply to it. */
  begun(chat: string, message?: string) {
    if (message) this.#newerThan.set(message, this.#loads)
    if (!this.isInSight({ id: chat })) return
    this.#runNewerThan = this.#loads
    this.attachTopChatStream(chat, 0)
  }

  /** How often this stands in the chat already; nothing when only the relay can tell. */
  copiesIn(chat: Chat, content: LetterContent) {
    if (!this.isInSight(chat) || !this.#isRead) return undefined
    const { messages, queued } = this.snapshot()
    const arrived = messages.filter(({ id }) => this.#newerThan.get(id) !== Infinity)
    return copiesIn({ messages: arrived, queued: [...queued] }, content)
  }

  attachTopChatStream(id: string, lastSeen: number) {
    this.change({ isRunning: true })
    if (this.#isSeen) void this.#stream.attachTopChatStream(id, lastSeen)
  }

  scheduleTopChatReload(chat: string) {
    if (this.#soon?.chat === chat) return
    this.#soon?.cancel()
    const cancel = this.parts.clock.after(reloadSoonMs, () => {
      this.#soon = undefined
      if (this.isInSight({ id: chat })) void this.loadTopChatSession(chat, false).catch(() => {})
    })
    this.#soon = { chat, cancel }
  }

  /** The reply has come to its end, or should have. */
  async finishTopChatRun(id: string) {
    this.#live.clearTools()
    this.change({ isRunning: false, ...this.#live.view })
    const run = this.#runNewerThan
    const isInSight = await this.loadTopChatSession(id).then(
      () => this.isInSight({ id }),
      () => {
        if (this.isInSight({ id })) this.#keepLiveText()
        return false
      },
    )
    if (isInSight && run === this.#runNewerThan) this.clearLive()
    await this.loadTopChatSessions()
  }

  /** What has come of a reply stays in sight, though the relay can't be asked for it. */
  #keepLiveText() {
    const { liveText } = this.snapshot()
    if (liveText) this.#complete(this.#localReply(liveText))
    this.clearLive()
  }

  #localReply = (text: string): TopChatMessage => ({
    id: localId(),
    role: 'assistant',
    createdAt: this.parts.clock.now(),
    content: [{ type: 'text', text }],
  })

  #complete(message: TopChatMessage) {
    this.#newerThan.set(message.id, this.#loads)
    this.setMessages([...this.snapshot().messages, message])
  }

  /** Takes what the relay tells of the reply; true for its end. */
  handleTopChatEvent = (id: string, event: TopChatStreamEvent['event'], isNew: boolean): boolean => {
    if (this.#live.take(event)) this.change(this.#live.view)
    else if (event.type === 'message-complete') this.#takeMessage(id, event, isNew)
    else if (event.type === 'queue-changed') this.scheduleTopChatReload(id)
    else if (event.type === 'error') {
      const { message } = event
      this.tell(typeof message === 'string' && message ? message : tr('运行失败'))
    } else if (event.type === 'done') {
      void this.finishTopChatRun(id)
      return true
    }
    return false
  }

  #takeMessage(chat: string, event: TopChatStreamEvent['event'], isNew: boolean) {
    const { liveText, messages } = this.snapshot()
    const told = readTopChatMessage(event.message)
    const isListed = messages.some(({ id }) => id === told?.id)
    if (event.truncated === true) {
      if (!isListed) this.scheduleTopChatReload(chat)
    } else {
      const message = told ?? (liveText ? this.#localReply(liveText) : undefined)
      if (message && message.role !== 'user' && !isListed) {
        this.#complete(message)
        const text = textOfTopChat(message)
        if (isNew && text && !this.#readAloud.has(message.id)) this.parts.readAloud(text)
        this.#readAloud.add(message.id)
      }
    }
    this.clearLive()
  }

  /** Reads again what may have changed while nobody could tell. */
  refresh = async () => {
    const { id } = this.#chat
    const list = this.loadTopChatSessions()
    if (id) await this.loadTopChatSession(id).catch((error) => hasStatus(error, 404) && this.vanished(id))
    await list
  }

  /** Somebody has deleted the chat elsewhere; what was being written in it goes on as a new one. */
  vanished(id: string) {
    if (this.#deleted.has(id)) return
    this.gone(id)
    this.parts.drafts.carry(id, undefined)
    if (!this.isInSight({ id })) return
    this.#turnTo({})
    this.change({ banner: tr('这个对话已在别处删除。') })
  }

  protected override whileHeard = () => {
    this.#isSeen = true
    const stop = this.parts.onReturn(this.#look)
    this.#look()
    return () => {
      stop()
      this.#isSeen = false
      this.#rest()
    }
  }

  #look = () => {
    if (this.parts.isReady()) void (this.#hasEntered ? this.refresh() : this.#enter())
  }

  /** Opens the chat of the last time, or the newest one; whoever is writing or choosing already isn't disturbed. */
  async #enter() {
    this.#hasEntered = true
    const { id } = this.#chat
    const [[newest]] = await Promise.all([this.loadTopChatSessions(), id && this.openTopChatSession(id)])
    const isIdle = !this.#chat.id && !this.#hasChosenNew && this.snapshot().composer.isEmpty
    if (newest && isIdle) await this.openTopChatSession(newest.id)
  }

  #rest() {
    this.#stream.cancel()
    this.#soon?.cancel()
    this.#soon = undefined
  }
}

/** What ends with the chat that was in sight. */
const nothing = {
  isLoading: false,
  isRunning: false,
  liveText: '',
  liveReasoning: '',
  tool: undefined,
  queued: [],
  queuedEdit: undefined,
  messageEdit: undefined,
  error: undefined,
  banner: undefined,
}
