import { totalUnread } from '#im/data/chats/unread.ts'
import type { Clock } from '#platform/clock.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { conversationLabel, type ImConversation } from '#shared/im/conversations.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { Translate } from '#shared/text/translate.ts'
import {
  friendRequestNotice,
  type ImSurroundings,
  imOutcome,
  type Notice,
  unreadNotice,
} from './imNotices.ts'

const noticePauseMs = 4000

type MessagingView = 'chats' | 'contacts' | 'moments'

interface MessagingNews {
  /** For the tab and the app's icon. */
  count: number
  /** Where the news is. */
  view: MessagingView | undefined
}

/** Somebody who asks to become a friend. */
interface FriendRequest {
  username: string
  at?: number
}

/** What the phone needs to know to notify while the app sleeps. */
export interface NoticeSetup {
  muted: readonly string[]
  labels: Readonly<Record<string, string>>
  names: Readonly<Record<string, string>>
}

interface MessagingServices {
  clock: Clock
  tr: Translate
  username(): string
  isHidden(): boolean
  notify(notice: Notice): void
  withdraw(tag: string): void
  /** Whatever the phone shows of messages in these chats. */
  withdrawMessages(convs: readonly string[]): void
  withdrawFriendRequest(username: string): void
  /** Whose requests the phone shows, also from an earlier run of the app. */
  shownFriendRequests(): readonly string[]
  setAppBadge(count: number): void
  /** Tells the phone's background service what it may notify of by itself. */
  configureBackground(setup: NoticeSetup): void
  /** How the user's contacts are called. */
  names(): Record<string, string>
}

/** Counts what is new in the messaging and notifies of it while the app is out of sight. */
export class MessagingCounts extends Store<MessagingNews> {
  #counts = { chats: 0, contacts: 0, moments: 0 }
  #chats: readonly ImConversation[] = []
  #blocked: ReadonlySet<string> = new Set()
  #setup: NoticeSetup | undefined
  /** How much was unread when the relay last told; the first time only takes note. */
  #unread: ReadonlyMap<string, number> | undefined
  #requests: readonly FriendRequest[] | undefined
  readonly #notifiedAt = new Map<string, number>()
  readonly #notified = new Set<string>()
  readonly #notifiedRequests = new Set<string>()

  constructor(private readonly services: MessagingServices) {
    super({ count: 0, view: undefined })
  }

  /** Takes back what was said about friends. */
  end() {
    for (const username of this.#notifiedRequests) this.services.withdrawFriendRequest(username)
  }

  /** The conversations. Only those that are listed count, for no other can be read. */
  showChats(rows: readonly ImConversation[], listed = rows) {
    const earlier = new Map(this.#chats.map((row) => [row.id, row]))
    this.#chats = rows
    // While the app slept, the phone may have notified of what was read elsewhere.
    const isNews = ({ id, lastSeq }: ImConversation) => lastSeq > (earlier.get(id)?.lastSeq ?? lastSeq)
    this.#withdrawRead(
      rows.filter((row) => this.#notified.has(row.id) || earlier.get(row.id)?.unread || isNews(row)),
    )
    this.#recomputeImBadge({ chats: totalUnread(listed) })
    this.#configureBackground()
  }

  /** Others may be listed now, though the conversations are the same. */
  countChats(listed: readonly ImConversation[]) {
    const chats = totalUnread(listed)
    if (chats !== this.#counts.chats) this.#recomputeImBadge({ chats })
  }

  #withdrawRead(rows: readonly ImConversation[]) {
    const read = rows.flatMap(({ id, unread }) => (unread ? [] : id))
    for (const id of read) this.#notified.delete(id)
    if (read.length) this.services.withdrawMessages(read)
  }

  #imNotifySnapshot = (): NoticeSetup => ({
    muted: this.#chats.filter(({ muted }) => muted).map(({ id }) => id),
    labels: Object.fromEntries(this.#chats.map((row) => [row.id, conversationLabel(row, this.services.tr)])),
    names: this.services.names(),
  })

  #configureBackground() {
    const setup = this.#imNotifySnapshot()
    if (sameJson(this.#setup, setup)) return
    this.#setup = setup
    this.services.configureBackground(setup)
  }

  /** The relay has told of them: for messages that arrived while no event reached the app. */
  announceChats = (rows: readonly ImConversation[]) => {
    const before = this.#unread
    // An earlier run of the app may have notified, too.
    if (!before) this.#withdrawRead(rows)
    this.#unread = new Map(rows.map(({ id, unread }) => [id, unread]))
    for (const row of rows) {
      const notice = before && unreadNotice(row, before.get(row.id) ?? 0, this.#surroundings())
      if (notice) this.#notify(notice, row.id)
    }
  }

  /** Who asks to become a friend, and whose messages the user doesn't want. */
  showContacts(requests: readonly FriendRequest[], blocked: ReadonlySet<string>) {
    this.#blocked = blocked
    this.#recomputeImBadge({ contacts: requests.length })
    this.#takeFriendRequests(requests)
    this.#configureBackground()
  }

  showMoments(news: number) {
    this.#recomputeImBadge({ moments: news })
  }

  handle = (event: ImEvent) => {
    const { notice, withdraw, friendRequest } = imOutcome(event, this.#surroundings())
    if (withdraw) this.services.withdraw(withdraw)
    if (friendRequest) this.#notifyFriendRequest(friendRequest)
    if (event.event === 'message') this.#noteTold(event.conv)
    if (notice) this.#notify(notice, event.event === 'message' ? event.conv : undefined)
  }

  /** The next list doesn't tell of it once more. */
  #noteTold(conv = '') {
    const unread = this.#unread?.get(conv)
    if (unread !== undefined) this.#unread = new Map(this.#unread).set(conv, unread + 1)
  }

  #recomputeImBadge(changed: Partial<Record<MessagingView, number>>) {
    this.#counts = { ...this.#counts, ...changed }
    const { chats, contacts, moments } = this.#counts
    const count = chats + contacts + moments
    const view = (['chats', 'contacts', 'moments'] as const).find((name) => this.#counts[name] > 0)
    this.services.setAppBadge(count)
    this.change({ count, view })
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
    const asked = new Map(before?.map(({ username, at = 0 }) => [username, at]))
    for (const { username, at = 0 } of requests) {
      if (before && at > (asked.get(username) ?? 0)) this.#notifyFriendRequest(username)
      asked.delete(username)
    }
    const gone = [...this.#notifiedRequests, ...this.services.shownFriendRequests()].filter(
      (name) => !requests.some(({ username }) => username === name),
    )
    for (const username of new Set([...asked.keys(), ...gone])) {
      this.#notifiedRequests.delete(username)
      this.services.withdrawFriendRequest(username)
    }
    if (!requests.length) this.services.withdraw('im-friend-request')
  }

  #notifyFriendRequest(username: string) {
    if (this.#notifiedRequests.has(username)) return
    this.#notifiedRequests.add(username)
    const { isHidden, notify, tr } = this.services
    if (isHidden()) notify(friendRequestNotice(username, this.#nameOf(username), tr))
  }

  #nameOf = (username: string) => this.services.names()[normalizeAccount(username)] ?? username

  #surroundings(): ImSurroundings {
    const { services } = this
    const rowOf = (conv: string) => this.#chats.find(({ id }) => id === conv)
    const convLabelOf = (conv: string) => {
      const row = rowOf(conv)
      const label = row ? conversationLabel(row, services.tr) : ''
      return label === row?.peer ? this.#nameOf(label) : label
    }
    return {
      hidden: services.isHidden(),
      username: services.username(),
      isConvMuted: (conv) => rowOf(conv)?.muted === true,
      isBlockedAccount: (username) => this.#blocked.has(normalizeAccount(username)),
      convLabelOf,
      nameOf: this.#nameOf,
      isRecent: (conv) => services.clock.now() - (this.#notifiedAt.get(conv) ?? -Infinity) < noticePauseMs,
      tr: services.tr,
    }
  }
}
