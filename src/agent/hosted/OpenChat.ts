import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import { type HostedChatApi, picturesTimeoutMs } from './HostedChatApi.ts'
import type { HostedChatView } from './HostedChatView.ts'
import { chatApiErrorText, hasStatus, mayBeDone } from './hostedChatRequest.ts'
import { NewerMessages } from './NewerMessages.ts'
import type { TopChatMessage, TopChatSession, TopChatSessionRow } from './records.ts'
import { copiesIn, type LetterContent } from './SentLetters.ts'
import { topChatLastKey } from './storedKeys.ts'
import { TopChatCopies } from './TopChatCopies.ts'
import type { TopChatDrafts } from './TopChatDrafts.ts'
import { TopChatList } from './TopChatList.ts'
import { TopChatReply } from './TopChatReply.ts'

/** A chat as the user sees it: a new one gets its id with its first message. */
export interface Chat {
  id?: string
}

interface OpenChatParts {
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
/** So long the relay may take from one reply to the next. */
const nextReplyMs = 1000
/** A chat that didn't come is asked for again after this. */
const againMs = 5000

export const isSameChat = (one: Chat, other: Chat) =>
  one === other || (one.id !== undefined && one.id === other.id)

/** The chats of an account, with the one in sight and the reply that is being written in it. */
export class OpenChat extends Store<HostedChatView> {
  #chat: Chat
  readonly reply: TopChatReply
  readonly isDeleted: TopChatList['isDeleted']
  readonly #list: TopChatList
  readonly #copies = new TopChatCopies()
  /** Problems of chats that weren't in sight. */
  readonly #untold = new Map<string, unknown>()
  readonly #loaded = new Listeners<[TopChatSession]>()
  /** The user is deleting them: that the relay no longer has them is no news. */
  readonly #leaving = new Set<string>()
  /** How often a chat was asked for, and which answer is shown. */
  #loads = 0
  #shownLoad = 0
  readonly #newer = new NewerMessages()
  /** The last time it was asked for before the reply began: that answer knows nothing of it. */
  #beforeReply = 0
  /** The chat in sight has come from the relay since it was opened. */
  #isRead = false
  #isSeen = false
  #hasEntered = false
  #hasChosenNew = false
  /** The error in sight ends by itself. */
  #isPassing = false
  #cancelNote = () => {}
  #soon: { chat: string; cancel: () => void } | undefined
  #cancelLook = () => {}

  constructor(private readonly parts: OpenChatParts) {
    const id = parts.storage.get(topChatLastKey(parts.account))
    super({
      ...nothing,
      // Until somebody has looked and the list has come, nobody knows which chat it will be.
      isLoading: true,
      title: '',
      messages: [],
      composer: parts.drafts.of(id),
      ...(id && { id }),
      ...parts.drafts.editsIn(id),
    })
    this.#chat = id ? { id } : {}
    this.reply = new TopChatReply(this, parts)
    this.#list = new TopChatList({
      ...parts,
      shown: () => this.snapshot().sessions,
      show: (sessions) => this.change({ sessions }),
      isSeen: () => this.#isSeen,
    })
    this.isDeleted = this.#list.isDeleted
  }

  /** Calls back with each chat that has come from the relay. */
  readonly onLoaded = this.#loaded.add

  get chat() {
    return this.#chat
  }

  isInSight = (chat: Chat) => isSameChat(chat, this.#chat)

  show(changes: Partial<HostedChatView>) {
    this.change(changes)
  }

  /** Says what went wrong, until something else happens; what passes goes as soon as the relay answers again. */
  tell(error: string, isPassing = false) {
    this.#isPassing = isPassing
    this.change({ error: error || undefined })
  }

  /** What stood in the way has gone. */
  passed() {
    if (this.#isPassing) this.tell('')
  }

  fail(error: unknown, chat = this.#chat) {
    if (this.isInSight(chat)) this.tell(chatApiErrorText(error), mayBeDone(error) || hasStatus(error, 401))
    else if (chat.id) this.#untold.set(chat.id, error)
  }

  /** Says something at the composer for a moment, or until the next note. */
  note(notice: string | undefined, ms = noticeMs) {
    this.#cancelNote()
    this.change({ notice })
    if (notice && Number.isFinite(ms))
      this.#cancelNote = this.parts.clock.after(ms, () => this.note(undefined))
  }

  loadTopChatSessions = async (): Promise<readonly TopChatSessionRow[]> => {
    await this.#list.load()
    return this.snapshot().sessions ?? []
  }

  openTopChatSession = async (id: string) => {
    this.#turnTo({ id })
    const { sessions = [] } = this.snapshot()
    this.change({
      title: sessions.find((row) => row.id === id)?.title ?? '',
      messages: this.#copies.get(id),
      isLoading: true,
    })
    const untold = this.#untold.get(id)
    this.#untold.delete(id)
    const chat = this.#chat
    await this.loadTopChatSession(id).catch((error) => {
      if (chat === this.#chat && !hasStatus(error, 404)) this.fail(error)
      this.#missed(id, error)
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
    this.reply.clear()
    this.#remember()
    const { id } = chat
    const { drafts } = this.parts
    this.change({
      ...nothing,
      id,
      title: '',
      messages: [],
      composer: drafts.of(id),
      ...drafts.editsIn(id),
    })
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
    this.#showMessages(this.snapshot().messages)
  }

  /** The user wants it deleted; the answer is called once it is known what came of that. */
  beginDeleting(id: string) {
    this.#leaving.add(id)
    return () => this.#leaving.delete(id)
  }

  /** It has been deleted, here or elsewhere. */
  gone(id: string) {
    this.#copies.forget(id)
    this.#list.remove(id)
  }

  /** Reads a chat and, unless told otherwise, follows the reply that is being written in it when it is in sight. */
  loadTopChatSession = async (id: string, attachIfRunning = true): Promise<TopChatSession | undefined> => {
    const load = ++this.#loads
    const session = await this.parts.api.session(id, picturesTimeoutMs)
    if (session && this.isInSight({ id }) && load > this.#shownLoad)
      this.#take(session, load, attachIfRunning)
    return session
  }

  #take(session: TopChatSession, load: number, attachIfRunning: boolean) {
    this.#shownLoad = load
    this.#isRead = true
    const { id, lastSeq = 0, queued, running, title } = session
    this.passed()
    this.change({ queued, ...(title && { title }) })
    this.#showMessages(this.#newer.complete(session.messages, load, this.snapshot().messages))
    this.#loaded.tell(session)
    if (load <= this.#beforeReply) return
    if (running && attachIfRunning) this.#attach(id, lastSeq)
    if (running || this.#isAnyLeaving()) return
    this.change({ isRunning: false })
    this.reply.clear()
  }

  #isAnyLeaving = () => this.snapshot().messages.some(this.#newer.isLeaving)

  #showMessages(messages: readonly TopChatMessage[]) {
    this.change({ messages })
    if (this.#chat.id) this.#copies.rememberTopChatMessages(this.#chat.id, messages)
  }

  /** Shows a message that is on its way. */
  addLeaving(message: TopChatMessage) {
    this.#newer.addLeaving(message.id)
    this.#showMessages([...this.snapshot().messages, message])
  }

  /** It waits, stands there under another id, or has come back. */
  removeLeaving(chat: Chat, id: string) {
    this.#newer.remove(id)
    if (chat.id) this.#copies.remove(chat.id, id)
    if (!this.isInSight(chat)) return
    this.change({ messages: this.snapshot().messages.filter((message) => message.id !== id) })
  }

  /** The relay has begun to reply to it. */
  begun(chat: string, message?: string) {
    if (message) this.#newer.add(message, this.#loads)
    if (!this.isInSight({ id: chat })) return
    this.#beforeReply = this.#loads
    this.#attach(chat, 0)
  }

  /** Tells later on whether no other reply has begun since. */
  sameReply() {
    const before = this.#beforeReply
    return () => before === this.#beforeReply
  }

  /** How often this stands in the chat already; nothing when only the relay can tell. */
  copiesIn(chat: Chat, content: LetterContent) {
    if (!this.isInSight(chat) || !this.#isRead) return undefined
    const { messages, queued } = this.snapshot()
    const arrived = messages.filter((message) => !this.#newer.isLeaving(message))
    return copiesIn({ messages: arrived, queued: [...queued] }, content)
  }

  #attach(id: string, lastSeen: number) {
    this.change({ isRunning: true })
    if (this.#isSeen) this.reply.attachTopChatStream(id, lastSeen)
  }

  /** Shows a message that has just been completed. */
  add(message: TopChatMessage) {
    this.#newer.add(message.id, this.#loads)
    this.#showMessages([...this.snapshot().messages, message])
  }

  scheduleTopChatReload(chat: string) {
    if (this.#soon?.chat === chat) return
    this.#soon?.cancel()
    const cancel = this.parts.clock.after(reloadSoonMs, () => {
      this.#soon = undefined
      if (this.isInSight({ id: chat })) void this.reread(chat, false)
    })
    this.#soon = { chat, cancel }
  }

  /** Reads again what may have changed while nobody could tell. */
  refresh = async () => {
    const { id } = this.#chat
    const list = this.loadTopChatSessions()
    if (id) await this.reread(id)
    await list
  }

  /** Reads a chat for which nobody waits; tells whether it has come. */
  reread = (id: string, attachIfRunning = true): Promise<boolean> =>
    this.loadTopChatSession(id, attachIfRunning).then(
      () => true,
      (error) => {
        this.#missed(id, error)
        return false
      },
    )

  #missed(id: string, error: unknown) {
    if (hasStatus(error, 404)) this.vanished(id)
    else if (mayBeDone(error)) this.#lookAgain(id, againMs)
  }

  /** The relay is about to begin the next reply. */
  expectReply = (id: string) => this.#lookAgain(id, nextReplyMs)

  /** Reads the chat in a while, unless a reply is being followed then: its end brings everything. */
  #lookAgain(id: string, ms: number) {
    if (!this.#isSeen || !this.isInSight({ id })) return
    this.#cancelLook()
    this.#cancelLook = this.parts.clock.after(ms, () => {
      if (!this.reply.line) void this.reread(id)
    })
  }

  /** Somebody has deleted the chat elsewhere; what was being written in it goes on as a new one. */
  vanished(id: string) {
    if (this.isDeleted({ id }) || this.#leaving.has(id)) return
    this.gone(id)
    const { drafts } = this.parts
    drafts.carry(id, undefined)
    const { messageEdits, queuedEdits } = drafts.editsIn(id)
    for (const { draft } of [...queuedEdits, ...messageEdits])
      drafts.add(undefined, { text: draft, attachments: [] })
    drafts.dropEdits(id)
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
    const chat = this.#chat
    const { id } = chat
    const [[newest]] = await Promise.all([this.loadTopChatSessions(), id && this.openTopChatSession(id)])
    const isIdle = !this.#chat.id && !this.#hasChosenNew && this.snapshot().composer.isEmpty
    if (newest && isIdle) await this.openTopChatSession(newest.id)
    else if (!id && chat === this.#chat) this.change({ isLoading: false })
  }

  #rest() {
    this.reply.leave()
    this.#soon?.cancel()
    this.#soon = undefined
    this.#cancelLook()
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
  error: undefined,
  banner: undefined,
}
