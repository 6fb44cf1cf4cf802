import { newChatWith } from '#shared/im/conversationIds.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { ChatVisit } from '../chat/ChatVisit.ts'
import type { Messaging } from '../data/Messaging.ts'
import { findPrivateChat, type PrivatePartner } from './findPrivateChat.ts'

/** What can lie over the list of chats, or beside it. A new one also needs its row in `pages.ts`. */
export type ImPage =
  | { kind: 'chat'; visit: ChatVisit }
  | { kind: 'person'; username: string }
  | { kind: 'moments'; author: string }
  | { kind: 'moment'; id: string }
  | { kind: 'notices' }
  | { kind: 'compose' }

/** All hits of one kind, or those in one chat. */
export type SearchPage = { kind: 'contacts' | 'groups' | 'messages' } | { kind: 'conv'; conv: string }

export const imViews = ['chats', 'contacts', 'moments'] as const
export type HomeView = (typeof imViews)[number]

const nameOf = (page: ImPage) => (page.kind === 'chat' ? `chat ${page.visit.key}` : JSON.stringify(page))

/** The chat among what is open. */
export const chatIn = ({ open }: { open: readonly ImPage[] }) =>
  open.find((page) => page.kind === 'chat')?.visit

/** Where the user is in the messaging. Every way into a chat or to a person ends here. */
export class Places extends Store<{ view: HomeView }> {
  /** What lies over the home. There is one chat at most, and only a post that is being written lies below it. */
  readonly pages = new OpenPages<ImPage>(nameOf)
  /** What a search of the home has found, each kind on a page of its own. */
  readonly hits = new OpenPages<SearchPage>((page) => JSON.stringify(page))
  #visit: ChatVisit | undefined
  /** Grows with each place that the user opens: what is found later for an earlier wish isn't shown any more. */
  #moves = 0
  #staying = new AbortController()
  /** The private chat that is being looked for. */
  #sought: { partner: PrivatePartner; move: number } | undefined

  constructor(private readonly messaging: Messaging) {
    super({ view: 'chats' })
    this.pages.subscribe(this.#followPages)
  }

  /** The open chat. */
  get visit() {
    return this.#visit
  }

  get moves() {
    return this.#moves
  }

  /** Aborted when the user comes to another place: what is asked here and now closes with that. */
  get left() {
    return this.#staying.signal
  }

  /** For whoever has to wait: the answer tells whether everything is still as it is now. */
  remember() {
    const [view, pages] = [this.snapshot(), this.pages.snapshot()]
    return () => view === this.snapshot() && pages === this.pages.snapshot()
  }

  #move() {
    this.leave()
    return ++this.#moves
  }

  /** The messaging stays as it is, but goes out of sight. */
  leave = () => {
    this.#staying.abort()
    this.#staying = new AbortController()
  }

  /** However a chat is left, it ends. */
  #followPages = () => {
    const visit = chatIn(this.pages.snapshot())
    if (visit === this.#visit) return
    this.#visit?.end()
    this.#visit = visit
    if (visit) return this.messaging.openChat.loadOpenedThread(visit.conv)
    this.#move()
    this.messaging.openChat.close()
  }

  switchImView = (view: HomeView) => this.change({ view })

  /** Leads to a view of the home, whatever lies over it. */
  returnToView = (view: HomeView) => {
    this.#move()
    this.pages.arrange(this.#unsent(), (isDone) => {
      if (!isDone) return
      this.hits.closeAll()
      this.change({ view })
    })
  }

  /** Opens a chat, if wanted at one of its messages. */
  openChat = (conv: string, seq?: number) => {
    this.#move()
    const open = this.#visit
    const isOpen = open?.conv === this.messaging.threads.currentId(conv)
    const visit = isOpen ? open! : new ChatVisit(this.messaging, conv)
    this.pages.arrange([...this.#unsent(), { kind: 'chat', visit }], (isDone) => {
      if (isOpen && isDone) visit.showThread()
      if (!isOpen && !isDone) visit.end()
      if (isDone && seq !== undefined) void visit.jumpToMessage(seq)
    })
  }

  /** The chat with one person, also when nobody has written there yet. */
  openDirectChat = (username: string) => {
    this.openChat(this.messaging.chats.findDirect(username)?.id ?? newChatWith(username))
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

  closeChat = () => this.pages.keep(({ kind }) => kind !== 'chat')

  /** Lays a page over what is open; one that lies there already comes to light again. */
  openPage = (page: ImPage) => {
    this.#move()
    this.pages.open(page)
  }

  openContactPage = (username: string) => this.openPage({ kind: 'person', username })

  /** Opens a page that was chosen in the home; it takes the place of the one before. */
  choosePage = (page: ImPage) => {
    this.#move()
    this.pages.arrange([...this.#unsent(), page])
  }

  /** Closes this page only, wherever it lies by then. */
  closePage = (page: ImPage) => this.pages.keep((other) => other !== page)

  /** A post that is being written would be lost. */
  #unsent = () => this.pages.snapshot().open.filter(({ kind }) => kind === 'compose')
}
