import { newChatWith } from '#shared/im/conversationIds.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { ChatVisit } from '../chat/ChatVisit.ts'
import type { Messaging } from '../data/Messaging.ts'
import { findPrivateChat, type PrivatePartner } from './findPrivateChat.ts'

/** What can lie over the list of chats, or beside it, besides a chat. A new one also needs its row in `pages.ts`. */
export type ImPage =
  | { kind: 'person'; username: string }
  | { kind: 'moments'; author: string }
  | { kind: 'moment'; id: string }
  | { kind: 'notices' }
  | { kind: 'compose' }

export const imViews = ['chats', 'contacts', 'moments'] as const
export type HomeView = (typeof imViews)[number]

export interface PlacesView {
  view: HomeView
  /** The open chat. */
  visit: ChatVisit | undefined
  /** What lies over it, the last one on top. */
  pages: readonly ImPage[]
}

const isLike = (page: ImPage) => (other: ImPage) => sameJson(other, page)

/** Where the user is in the messaging. Every way into a chat or to a person ends here. */
export class Places extends Store<PlacesView> {
  /** Grows with each place that the user opens: what is found later for an earlier wish isn't shown any more. */
  #moves = 0
  #staying = new AbortController()
  /** The private chat that is being looked for. */
  #sought: { partner: PrivatePartner; move: number } | undefined

  constructor(private readonly messaging: Messaging) {
    super({ view: 'chats', visit: undefined, pages: [] })
  }

  get moves() {
    return this.#moves
  }

  /** Aborted when the user comes to another place: what is asked here and now closes with that. */
  get left() {
    return this.#staying.signal
  }

  #move() {
    this.#staying.abort()
    this.#staying = new AbortController()
    return ++this.#moves
  }

  switchImView = (view: HomeView) => this.change({ view })

  /** Leads to a view of the home, whatever lies over it. */
  returnToView = (view: HomeView) => {
    this.closeChat()
    this.change({ view, pages: this.#unsent() })
  }

  /** Opens a chat, if wanted at one of its messages. */
  openChat = (conv: string, seq?: number) => {
    this.#move()
    const { visit: before } = this.snapshot()
    const pages = this.#unsent()
    if (before?.conv === this.messaging.threads.currentId(conv)) {
      this.change({ pages })
      before.layers.closeAll()
      if (seq !== undefined) void before.jumpToMessage(seq)
      return
    }
    before?.end()
    const visit = new ChatVisit(this.messaging, conv)
    this.messaging.openChat.loadOpenedThread(visit.conv)
    this.change({ visit, pages })
    if (seq !== undefined) void visit.jumpToMessage(seq)
  }

  /** The chat with one person, also when nobody has written there yet. */
  openDirectChat = (username: string) => {
    const conv = newChatWith(username)
    const known = this.messaging.chats.snapshot().rows.find((row) => {
      return row.kind === 'direct' && newChatWith(row.peer) === conv
    })
    this.openChat(known?.id ?? conv)
  }

  openColleagueChat = (colleagueId: string) => void this.#openPrivateChat({ colleagueId })

  /** The chat with the assistant of a computer. */
  openAssistantChat = (host: string) => void this.#openPrivateChat({ host })

  async #openPrivateChat(partner: PrivatePartner) {
    // Whoever taps again on a slow network still gets the first answer.
    if (sameJson(this.#sought, { partner, move: this.#moves })) return
    const move = this.#move()
    this.#sought = { partner, move }
    const found = await findPrivateChat(this.messaging, partner)
    if (this.#sought.move === move) this.#sought = undefined
    if (move !== this.#moves || !this.messaging.signIn.isCurrent()) return
    if (found.conv === undefined) this.messaging.notice.showImNotice(found.error)
    else this.openChat(found.conv)
  }

  closeChat = () => {
    this.#move()
    this.snapshot().visit?.end()
    this.messaging.openChat.close()
    this.change({ visit: undefined })
  }

  /** Lays a page over what is open; one that lies there already comes to light again. */
  openPage = (page: ImPage) => {
    this.#move()
    const { pages } = this.snapshot()
    const at = pages.findIndex(isLike(page))
    this.change({ pages: at < 0 ? [...pages, page] : pages.slice(0, at + 1) })
  }

  openContactPage = (username: string) => this.openPage({ kind: 'person', username })

  /** The same for a choice in the home, which takes the place of the one before. */
  choosePage = (page: ImPage) => {
    this.#move()
    this.change({ pages: [...this.#unsent(), this.snapshot().pages.find(isLike(page)) ?? page] })
  }

  /** Closes this page only, wherever it lies by then. */
  closePage = (page: ImPage) =>
    this.change({ pages: this.snapshot().pages.filter((other) => other !== page) })

  /** Closes what lies on top; false in the home. */
  handleImBack = () => {
    const { pages, visit } = this.snapshot()
    const top = pages.at(-1)
    if (top) this.closePage(top)
    else if (visit) this.closeChat()
    return top !== undefined || visit !== undefined
  }

  /** A post that is being written would be lost. */
  #unsent = () => this.snapshot().pages.filter(({ kind }) => kind === 'compose')
}
