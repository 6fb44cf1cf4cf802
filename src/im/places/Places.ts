import { newChatWith } from '#shared/im/conversationIds.ts'
import { Store } from '#shared/Store.ts'
import { ChatVisit } from '../chat/ChatVisit.ts'
import type { Messaging } from '../data/Messaging.ts'

/** What can lie over the list of chats, or beside it, besides a chat. */
export type ImPage =
  | { kind: 'person'; username: string }
  | { kind: 'moments'; author: string }
  | { kind: 'moment'; id: string }
  | { kind: 'notices' }
  | { kind: 'compose' }

export type HomeView = 'chats' | 'contacts' | 'moments'

export interface PlacesView {
  view: HomeView
  /** The open chat. */
  visit: ChatVisit | undefined
  /** The last one lies on top. */
  pages: readonly ImPage[]
}

/** Where the user is in the messaging. Every way into a chat or to a person ends here. */
export class Places extends Store<PlacesView> {
  constructor(private readonly messaging: Messaging) {
    super({ view: 'chats', visit: undefined, pages: [] })
  }

  showView = (view: HomeView) => this.change({ view })

  /** Opens a chat, if wanted at one of its messages. */
  openChat = (conv: string, seq?: number) => {
    const { visit: before, pages } = this.snapshot()
    // What is being written there would be lost.
    const kept = pages.filter(({ kind }) => kind === 'compose')
    if (before?.conv === this.messaging.threads.currentId(conv)) {
      this.change({ pages: kept })
      if (seq !== undefined) void before.jumpToMessage(seq)
      return
    }
    before?.end()
    const visit = new ChatVisit(this.messaging, conv)
    this.messaging.openChat.open(visit.conv)
    this.change({ visit, pages: kept })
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

  closeChat = () => {
    this.snapshot().visit?.end()
    this.messaging.openChat.close()
    this.change({ visit: undefined })
  }

  openPage = (page: ImPage) => this.change({ pages: [...this.snapshot().pages, page] })
  closePage = () => this.change({ pages: this.snapshot().pages.slice(0, -1) })
}
