import { tr } from '#i18n/locale.ts'
import { signOutGeneration } from '#relay/http/signIn.ts'
import {
  type AttentionItem,
  mayReplaceAttentionItem,
  readAttentionItem,
} from '#shared/hosts/attentionItems.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { Over } from '#ui/layers/Over.tsx'
import { openRooms } from '#ui/rooms.ts'
import type { PermissionRequest, QuestionRequest } from '../answer/asks.ts'
import { readPermissionRequest, readQuestionRequest } from '../answer/readAsks.ts'
import type { AttentionAdapter, AttentionAnswer, AttentionRecord } from './AttentionAdapter.ts'
import { clearNotices, clearSummary } from './clearNotices.ts'
import { attentionItemKey, type HeldItem } from './HeldItems.ts'
import { HostLists, type HostState, readErrorText } from './HostLists.ts'
import { attentionSessionLabel } from './itemTexts.ts'

export type Filter = 'pending' | 'interrupted'

/** The one request that is open. */
export interface OpenedRequest {
  host: string
  id: string
  item?: AttentionItem
  /** What it asks, while it waits. */
  permission?: PermissionRequest
  question?: QuestionRequest
  /** Its computer hasn't turned up since the start. */
  isAwaited?: boolean
  /** Its computer can't be reached at the moment. */
  isAway?: boolean
  /** Until then nothing is known to show. */
  isRead: boolean
  readError?: string
  isSending?: boolean
  /** What came of the last answer. */
  answerError?: string
  /** Nothing, as far as the phone knows: once the request has ended, that was no trouble. */
  isAnswerLost?: boolean
  isOpeningConversation?: boolean
  conversationError?: string
}

interface View {
  /** Those that have an inbox. */
  hosts: readonly HostState[]
  /** What waits and what was interrupted, newest first. */
  entries: readonly HeldItem[]
  filter: Filter
  opened?: OpenedRequest
  isRefreshing: boolean
  isClearing: boolean
  /** What came of the last thing that was done with the list. */
  outcome?: {
    text: string
    hasFailed: boolean
    /** Some of these couldn't be cleared. */
    notices?: readonly HeldItem[]
  }
}

/** Every request of every assistant that waits for the user, and the one that is open. */
export class AttentionInboxStore extends Store<View> {
  /** The list, or the request that was opened from it, over the whole app. */
  readonly sheet = new Over()
  readonly #lists: HostLists
  /** Each read of the open request, each opening of a conversation and each clearing makes the last one void. */
  readonly #turns = { request: 0, conversation: 0, clearing: 0 }

  constructor(private readonly hosts: AttentionAdapter) {
    super({
      hosts: [],
      entries: [],
      filter: 'pending',
      isRefreshing: false,
      isClearing: false,
    })
    this.#lists = new HostLists(hosts, {
      changed: () => this.#list(),
      read: (host) => {
        const { opened } = this.snapshot()
        if (opened?.host === host && !opened.isSending) void this.#readRequest()
      },
    })
  }

  /** Follows the hosts; the answer ends it. */
  start() {
    const stops = [
      this.hosts.onHosts(this.#followHosts),
      this.hosts.onMetadata(this.#hear),
      this.hosts.onResume(() => void this.#lists.refreshAll()),
      this.sheet.subscribe(() => {
        if (this.sheet.snapshot().now) return
        this.#leaveRequest()
        this.change({ outcome: undefined })
      }),
    ]
    this.#followHosts()
    return () => {
      for (const stop of stops) stop()
      this.#lists.stop()
      this.#leaveRequest()
      this.#turns.clearing++
    }
  }

  /** Reads every list again, in case something was missed. */
  look = () => this.#lists.refreshAll({ isNews: false })

  #turn(name: 'request' | 'conversation' | 'clearing') {
    const turn = ++this.#turns[name]
    return () => this.#turns[name] === turn
  }

  #followHosts = () => {
    this.#lists.follow()
    const { opened } = this.snapshot()
    if (!opened) return
    if (opened.isAwaited) return this.openRequest(opened.host, opened.id)
    const row = this.#lists.row(opened.host)
    if (row) {
      // What went wrong while it was away is over.
      if (row.online && opened.isAway) this.#changeOpened({ isAway: false, answerError: undefined })
      else if (!row.online && !opened.isAway) this.#changeOpened({ isAway: true })
      return
    }
    this.#leaveRequest()
    this.#tellFailure('原电脑目前不在设备列表中，请等它重新连接。')
  }

  #list() {
    const entries = this.#lists.items
      .all()
      .filter(({ host, item }) => isListed(item) && !this.#lists.isTooOld(host) && !this.hosts.isGone(host))
      .sort((one, other) => other.item.at - one.item.at)
    const listed = new Set(entries.map(attentionItemKey))
    const { notices } = this.snapshot().outcome ?? {}
    // They may have gone all the same, once the line is back.
    const isOver = notices?.every((notice) => !listed.has(attentionItemKey(notice)))
    this.change({ hosts: this.#lists.states(), entries, ...(isOver && { outcome: undefined }) })
  }

  #hear = (records: readonly AttentionRecord[]) => {
    if (!this.#lists.hear(records)) return
    const { opened } = this.snapshot()
    const item = opened && this.#lists.items.get(opened.host, opened.id)
    if (!item || item.state === 'pending' || !mayReplaceAttentionItem(opened.item, item)) return
    this.#turn('request')
    this.#show(item)
  }

  // The sheet

  open = () => {
    if (!this.sheet.snapshot().now) this.sheet.open(true)
  }

  showList = () => this.#leaveRequest()

  setFilter = (filter: Filter) => this.change({ filter, outcome: undefined })

  refresh = async () => {
    this.change({ isRefreshing: true })
    await this.#lists.readEvery()
    this.change({ isRefreshing: false })
  }

  #leaveRequest() {
    this.#turn('request')
    this.#turn('conversation')
    this.change({ opened: undefined })
  }

  #tellFailure = (text: string) => this.change({ outcome: { text: tr(text), hasFailed: true } })

  // The open request

  /** Opens a request, wherever it was named, with its conversation behind the sheet. */
  openRequest = (host: string, id: string) => {
    this.open()
    this.change({ outcome: undefined })
    const row = this.#lists.row(host)
    const isThere = row !== undefined || this.hosts.claimHost(host)
    // At the start the phone knows its computers, but not which are on.
    const isUnsure = row ? !row.online && !row.isCloud : !isThere
    if (isUnsure && this.hosts.areAwaited())
      return this.change({ opened: { host, id, isRead: false, isAwaited: true } })
    if (!isThere || this.#lists.isTooOld(host)) {
      this.#leaveRequest()
      return this.#tellFailure('这台设备暂不提供待处理列表，请到原会话查看。')
    }
    const { opened } = this.snapshot()
    const isOpened = opened?.host === host && opened.id === id && !opened.isAwaited
    if (isOpened) return void this.#readRequest()
    const item = this.#lists.items.get(host, id)
    this.change({ opened: { host, id, ...(item && { item }), isRead: false } })
    void this.#readRequest((item) => void this.#openBehind(host, item))
  }

  readAgain = () => {
    this.#changeOpened({ readError: undefined })
    this.readUnasked()
  }

  /** Reads the opened request again by itself: an error stays in sight until it is over. */
  readUnasked = () => void this.#readRequest()

  #changeOpened(changes: Partial<OpenedRequest>) {
    const { opened } = this.snapshot()
    if (opened) this.change({ opened: { ...opened, ...changes } })
  }

  /** Answers whether what is shown is what its computer says now. */
  async #readRequest(onRead?: (item: AttentionItem) => void): Promise<boolean> {
    const { opened } = this.snapshot()
    if (!opened) return false
    const { host, id } = opened
    const isCurrent = this.#turn('request')
    let readError = readErrorText(undefined)
    try {
      const reply = await this.hosts.get(host, id)
      if (!isCurrent()) return true
      const { item: said, request } = isRecord(reply) ? reply : {}
      const copy = readAttentionItem(said)
      if (copy?.id === id && mayReplaceAttentionItem(this.snapshot().opened?.item, copy)) {
        const item = this.#lists.items.take(host, copy)
        this.#show(item, request)
        this.#list()
        onRead?.(item)
        return true
      }
    } catch (error) {
      if (!isCurrent()) return true
      readError = readErrorText(error)
    }
    const shown = this.snapshot().opened
    // What is being read or answered stays, and so does what has ended.
    if (shown?.isRead) return false
    if (shown?.item && shown.item.state !== 'pending') this.#show(shown.item)
    else this.#changeOpened({ readError: tr(readError) })
    return false
  }

  #show(item: AttentionItem, request?: unknown) {
    const asked = item.state === 'pending' ? request : undefined
    const isPermission = item.kind === 'permission'
    const isOver = item.state !== 'pending' && this.snapshot().opened?.isAnswerLost
    this.#changeOpened({
      ...(isOver && { answerError: undefined }),
      item,
      isRead: true,
      readError: undefined,
      permission: asked && isPermission ? readPermissionRequest(asked) : undefined,
      question: asked && !isPermission ? readQuestionRequest(asked) : undefined,
    })
  }

  /** Answers the request as it was drawn; false when the answer doesn't count. */
  answer = async (item: AttentionItem, answer: AttentionAnswer) => {
    const { id, revision } = item
    const { opened } = this.snapshot()
    if (!opened || opened.id !== id || opened.isSending) return false
    const { host } = opened
    const generation = signOutGeneration()
    const tell = lateWord(attentionSessionLabel(item, tr))
    this.#changeOpened({ isSending: true, answerError: undefined })
    let answerError: string | undefined
    let isAnswerLost = false
    try {
      const reply = await this.hosts.answer(host, { id, revision, ...answer })
      const isAccepted = isRecord(reply) && reply.accepted === true
      if (!isAccepted) answerError = tr('这条请求已经变化或已由另一端处理，请查看最新状态。')
    } catch (error) {
      answerError = tr(readErrorText(error))
      isAnswerLost = true
    }
    // Whoever is signed in next has nothing to do with it.
    if (generation !== signOutGeneration()) return false
    const isShown = () => this.snapshot().opened?.host === host && this.snapshot().opened?.id === id
    if (isShown()) {
      // Whoever is heard needn't be asked again, also when the line is cut right now.
      const isHeard = answerError === undefined
      this.#changeOpened({ answerError, isAnswerLost, ...(!isHeard && { isSending: false }) })
      void this.#readRequest().then((isRead) => {
        if (!isHeard || !isShown()) return
        this.#changeOpened({
          isSending: false,
          ...(!isRead && { permission: undefined, question: undefined }),
        })
      })
    } else if (answerError) tell(answerError)
    void this.#lists.refresh(host)
    return answerError === undefined
  }

  takeover = (host: string, method: string, params: object) => this.hosts.takeover(host, method, params)

  // Its conversation

  /** Leaves the inbox for the conversation of the open request. */
  showConversation = async () => {
    const { opened } = this.snapshot()
    if (!opened?.item || opened.isOpeningConversation) return
    const isCurrent = this.#turn('conversation')
    this.#changeOpened({ isOpeningConversation: true, conversationError: undefined })
    let conversationError: string | undefined
    try {
      const isShown = await this.hosts.onOpenRequest(opened.host, opened.item, isCurrent)
      if (!isShown) conversationError = '暂时无法打开原会话，请确认原电脑在线；通知仍保留在这里。'
    } catch {
      conversationError = '暂时无法打开原会话，请稍后重试。'
    }
    if (!isCurrent()) return
    if (!conversationError) return this.sheet.clear()
    this.#changeOpened({ isOpeningConversation: false, conversationError: tr(conversationError) })
  }

  async #openBehind(host: string, item: AttentionItem) {
    // Nobody has asked for it, so nobody is asked to give up what is under way.
    if (openRooms.questions.length > 0) return
    const isCurrent = this.#turn('conversation')
    try {
      await this.hosts.onOpenRequest(host, item, isCurrent)
    } catch {
      const conversationError = tr('暂时无法打开原会话，你仍可在这里处理请求。')
      if (isCurrent()) this.#changeOpened({ conversationError })
    }
  }

  // Notices of interrupted requests

  clear = async (chosen: readonly HeldItem[]) => {
    if (this.snapshot().isClearing) return
    const { items, row, isTooOld, refresh } = this.#lists
    const notices = chosen.flatMap(({ host, item }) => {
      const now = items.get(host, item.id)
      return now?.state === 'interrupted' ? { host, item: now } : []
    })
    const reachable = notices.filter(({ host }) => row(host)?.online && !isTooOld(host))
    if (reachable.length === 0) return this.#tellFailure('原电脑离线或暂不可用，通知已保留，连接后可清除。')
    const isCurrent = this.#turn('clearing')
    this.change({ isClearing: true, outcome: undefined })
    const onCleared = (host: string, copy: AttentionItem) => {
      const { opened } = this.snapshot()
      if (opened?.host === host && opened.id === copy.id) this.#show(copy)
      this.#list()
    }
    const counts = await clearNotices(reachable, { hosts: this.hosts, items, isCurrent, onCleared })
    if (!isCurrent()) return
    for (const host of new Set(reachable.map(({ host }) => host))) void refresh(host)
    const unreachable = notices.length - reachable.length
    const outcome = clearSummary({ ...counts, unreachable })
    this.change({ isClearing: false, outcome: { ...outcome, ...(outcome.hasFailed && { notices }) } })
  }
}

const isListed = ({ state }: AttentionItem) => state === 'pending' || state === 'interrupted'
