import { type FriendRequest, totalUnread, type UnreadRow } from '#im/data/chats/unreadChats.ts'
import type { Clock } from '#platform/clock.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import type { Translate } from '#shared/text/translate.ts'
import {
  friendRequestNotice,
  friendRequestTag,
  type ImSurroundings,
  imOutcome,
  messageTag,
  type Notice,
  unreadNotice,
} from './imNotices.ts'

const noticePauseMs = 4000
const refreshDelayMs = 400

export type MessagingView = 'chats' | 'contacts' | 'moments'

export interface MessagingNews {
  /** For the tab and the app's icon. */
  count: number
  /** Where the news is. */
  view: MessagingView | undefined
}

/** What a chat screen tells of a conversation that was read up to `seq`. */
export interface ReadReport {
  conv: string
  seq: number
  unreadDelta: number
}

export interface MessagingServices {
  clock: Clock
  tr: Translate
  username(): string
  isHidden(): boolean
  /** Equal as long as the same session lasts; undefined while signed out. */
  session(): string | undefined
  fetchUnread(): Promise<UnreadRow[] | undefined>
  fetchFriendRequests(): Promise<FriendRequest[] | undefined>
  fetchMomentsNews(): Promise<number | undefined>
  fetchBlocked(): Promise<readonly string[] | undefined>
  notify(notice: Notice): void
  withdraw(tag: string): void
  setAppBadge(count: number): void
  /** Tells the phone's background service what it may notify of by itself. */
  configureBackground(muted: string[], labels: Record<string, string>): void
}

/** Counts what is new in the messaging and notifies of it while the app is out of sight. */
export class MessagingCounts {
  #counts = { chats: 0, contacts: 0, moments: 0 }
  #news: MessagingNews = { count: 0, view: undefined }
  readonly #listeners = new Set<() => void>()

  #generation = 0
  #cancelRefresh = () => {}
  #rows: readonly UnreadRow[] | undefined
  #blocked: ReadonlySet<string> | undefined
  readonly #notifiedAt = new Map<string, number>()
  readonly #notified = new Set<string>()
  #requests: readonly FriendRequest[] | undefined
  readonly #notifiedRequests = new Set<string>()

  constructor(private readonly services: MessagingServices) {}

  snapshot = () => this.#news

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** Drops what is under way and what was said about friends. */
  end() {
    this.#generation++
    this.#cancelRefresh()
    for (const username of this.#notifiedRequests) this.services.withdraw(friendRequestTag(username))
  }

  refresh = async () => {
    const { services } = this
    const session = services.session()
    if (!session) return
    const generation = ++this.#generation
    const isCurrent = () => generation === this.#generation && services.session() === session

    const [rows, requests, moments, blocked] = await Promise.all([
      services.fetchUnread(),
      services.fetchFriendRequests(),
      services.fetchMomentsNews(),
      this.#blocked ? undefined : services.fetchBlocked(),
    ])
    if (!isCurrent()) return
    if (blocked) this.#blocked = new Set(blocked.map(normalizeAccount))
    if (requests) this.#takeFriendRequests(requests)
    const before = this.#rows
    if (rows) this.#rows = rows
    this.#count({
      ...(rows && { chats: totalUnread(rows) }),
      ...(requests && { contacts: requests.length }),
      ...(moments !== undefined && { moments }),
    })
    const known = this.#rows ?? []
    services.configureBackground(
      known.filter(({ muted }) => muted).map(({ id }) => id),
      Object.fromEntries(known.map(({ id, label }) => [id, services.tr(label)])),
    )
    if (rows) this.#announceUnread(rows, before)
  }

  /** A chat screen read something, or can't tell what changed. */
  onUnreadMaybeChanged = (report?: ReadReport) => {
    if (report) {
      this.#generation++
      this.#count({ chats: Math.max(0, this.#counts.chats + report.unreadDelta) })
    }
    void this.refresh()
  }

  handle = (event: ImEvent) => {
    const { notice, withdraw, friendRequest, refresh } = imOutcome(event, this.#surroundings())
    if (withdraw) this.services.withdraw(withdraw)
    if (friendRequest) this.#notifyFriendRequest(friendRequest)
    if (notice) this.#notify(notice, event.event === 'message' ? event.conv : undefined)
    if (!refresh) return
    this.#cancelRefresh()
    this.#cancelRefresh = this.services.clock.after(refreshDelayMs, () => void this.refresh())
  }

  #count(changed: Partial<Record<MessagingView, number>>) {
    this.#counts = { ...this.#counts, ...changed }
    const { chats, contacts, moments } = this.#counts
    const count = chats + contacts + moments
    const view = (['chats', 'contacts', 'moments'] as const).find((name) => this.#counts[name] > 0)
    this.services.setAppBadge(count)
    if (count === this.#news.count && view === this.#news.view) return
    this.#news = { count, view }
    for (const listener of this.#listeners) listener()
  }

  /** The first look only takes note. */
  #announceUnread(rows: readonly UnreadRow[], before: readonly UnreadRow[] | undefined) {
    const unreadBefore = before && new Map(before.map(({ id, unread }) => [id, unread]))
    for (const row of rows) {
      if (!row.unread && this.#notified.delete(row.id)) this.services.withdraw(messageTag(row.id))
      const notice = unreadBefore && unreadNotice(row, unreadBefore.get(row.id) ?? 0, this.#surroundings())
      if (notice) this.#notify(notice, row.id)
    }
  }

  #notify(notice: Notice, conv?: string) {
    if (conv !== undefined) {
      this.#notifiedAt.set(conv, this.services.clock.now())
      this.#notified.add(conv)
    }
    this.services.notify(notice)
  }

  #takeFriendRequests(requests: readonly FriendRequest[]) {
    const before = this.#requests
    this.#requests = requests
    const asked = new Map(before?.map(({ username, at }) => [username, at]))
    for (const { username, at } of requests) {
      if (before && at > (asked.get(username) ?? 0)) this.#notifyFriendRequest(username)
      asked.delete(username)
    }
    const gone = [...this.#notifiedRequests].filter(
      (name) => !requests.some(({ username }) => username === name),
    )
    for (const username of new Set([...asked.keys(), ...gone])) {
      this.#notifiedRequests.delete(username)
      this.services.withdraw(friendRequestTag(username))
    }
    if (!requests.length) this.services.withdraw('im-friend-request')
  }

  #notifyFriendRequest(username: string) {
    if (this.#notifiedRequests.has(username)) return
    this.#notifiedRequests.add(username)
    if (this.services.isHidden()) this.services.notify(friendRequestNotice(username, this.services.tr))
  }

  #surroundings(): ImSurroundings {
    const { services } = this
    const rowOf = (conv: string) => this.#rows?.find(({ id }) => id === conv)
    return {
      hidden: services.isHidden(),
      username: services.username(),
      isMuted: (conv) => rowOf(conv)?.muted === true,
      isBlocked: (username) => this.#blocked?.has(normalizeAccount(username)) === true,
      labelOf: (conv) => services.tr(rowOf(conv)?.label ?? ''),
      isRecent: (conv) => services.clock.now() - (this.#notifiedAt.get(conv) ?? -Infinity) < noticePauseMs,
      tr: services.tr,
    }
  }
}
