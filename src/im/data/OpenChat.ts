import { sameAccount } from '#shared/account/names.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import type { Chats } from './chats/Chats.ts'
import type { Surroundings } from './surroundings.ts'
import type { Thread, ThreadCatchUp } from './threads/Thread.ts'
import type { Threads } from './threads/Threads.ts'

const typingMs = 4000
/** So long a place may take to show once it was opened. */
const arrivalMs = 1000

interface OpenChatView {
  /** The conversation on screen. */
  conv: string | undefined
  /** New messages of others below what is seen. */
  newBelow: number
  /** The account that is writing just now. */
  typing: string | undefined
}

/** How the user stands to what is open. */
interface Attention {
  /** The messaging is on screen with nothing over it. */
  isVisible: boolean
  /** Something that isn't part of it lies over it all the same. */
  obscured: boolean
  /** The chat is hidden by a page or a viewer that was opened from it, or from anywhere. */
  isCovered: boolean
  /** What leads the user to another place, which isn't there yet. */
  way: Promise<unknown> | undefined
  /** The newest message is in sight, or nearly. */
  isAtEnd: boolean
  /** Messages are being selected. */
  isSelecting: boolean
}

/** The conversation that the user looks at, and what follows from it: what counts as read, and what is new below. */
export class OpenChat extends Store<OpenChatView> {
  /** The screen has told what it shows. */
  readonly attended = new Listeners()
  #attention: Attention = {
    isVisible: false,
    obscured: false,
    isCovered: false,
    way: undefined,
    isAtEnd: true,
    isSelecting: false,
  }
  /** How far it was read by being looked at; a chat that is marked unread while open stays so. */
  #seenThrough = 0
  #cancelTyping = () => {}

  constructor(
    private readonly chats: Chats,
    private readonly threads: Threads,
    private readonly surroundings: Surroundings,
  ) {
    super({ conv: undefined, newBelow: 0, typing: undefined })
    threads.caughtUp.add(this.#caughtUp)
    chats.inSight = () => this.#inSight?.conv
  }

  /** The chat that the user follows; nothing while they can't see it, look far back or select messages. */
  get followed(): Thread | undefined {
    const { conv } = this.snapshot()
    const { isCovered, isSelecting, isVisible, obscured } = this.#attention
    const isSeen = isVisible && !obscured && !isCovered && !this.surroundings.isHidden()
    if (conv === undefined || !isSeen || isSelecting) return undefined
    const thread = this.threads.known(conv)
    return thread?.snapshot().isInPast ? undefined : thread
  }

  /** The thread that is read, while its newest messages are in sight. */
  get #inSight() {
    const { isAtEnd, way } = this.#attention
    return isAtEnd && !way ? this.followed : undefined
  }

  loadOpenedThread = (conv: string) => {
    if (conv === this.snapshot().conv) return
    this.#leave(conv)
    this.#attention = {
      ...this.#attention,
      isCovered: false,
      way: undefined,
      isAtEnd: true,
      isSelecting: false,
    }
    const row = this.chats.find(conv)
    const { lastServerSeq, local } = this.threads.of(conv)
    // What shows as being sent may be at the relay, though the list doesn't tell yet.
    const isReached = row && !row.unread && !local.rows.length && lastServerSeq >= row.lastSeq
    void this.threads.catchUp(conv, isReached ? row.lastSeq : 0)
    this.markNewestRead()
  }

  close = () => this.#leave(undefined)

  /** The screen tells what has changed of it. */
  attend = (changes: Partial<Attention>) => {
    const before = this.#inSight
    this.#attention = { ...this.#attention, ...changes }
    if (this.#attention.isAtEnd) this.change({ newBelow: 0 })
    if (!this.#inSight) this.#lostSight(before)
    this.markNewestRead()
    this.attended.tell()
  }

  /** The user follows a notification: what comes in here on the way to its place isn't seen. */
  leadAway = <Answer>(way: Promise<Answer>) => {
    this.attend({ way })
    const arrive = () => {
      if (this.#attention.way === way) this.attend({ way: undefined })
    }
    return way.finally(() => void this.surroundings.clock.after(arrivalMs, arrive))
  }

  /** Counts as read what is in sight. */
  markNewestRead = () => {
    const thread = this.#inSight
    if (!thread || thread.shownThrough <= this.#seenThrough) return
    this.#seenThrough = thread.shownThrough
    void this.chats.markConversationRead(thread.conv, thread.shownThrough)
  }

  isTyping(conv: string, account: string) {
    if (conv !== this.snapshot().conv) return
    this.#cancelTyping()
    this.change({ typing: account })
    this.#cancelTyping = this.surroundings.clock.after(typingMs, () => this.change({ typing: undefined }))
  }

  renamed(from: string, to: string) {
    if (this.snapshot().conv === from) this.change({ conv: to })
  }

  #leave(next: string | undefined) {
    const { conv } = this.snapshot()
    this.#lostSight(this.#inSight)
    if (conv !== undefined) this.threads.known(conv)?.leavePast()
    this.#cancelTyping()
    this.#seenThrough = 0
    this.change({ conv: next, newBelow: 0, typing: undefined })
  }

  /** What has come in but wasn't shown in time counts as unread after all. */
  #lostSight(thread?: Thread) {
    if (thread && (this.chats.find(thread.conv)?.lastSeq ?? 0) > thread.lastServerSeq)
      this.chats.refreshSoon()
  }

  /** Whoever wrote one of the newest messages has finished. */
  #hasWritten(count: number) {
    const { conv, typing } = this.snapshot()
    if (conv === undefined || typing === undefined) return
    const sent = this.threads
      .of(conv)
      .snapshot()
      .rows.filter(({ local }) => !local)
    if (!sent.slice(-count).some(({ sender }) => sameAccount(sender, typing))) return
    this.#cancelTyping()
    this.change({ typing: undefined })
  }

  #caughtUp = (conv: string, { incoming }: ThreadCatchUp) => {
    const { conv: open, newBelow } = this.snapshot()
    if (conv !== open) return
    if (incoming > 0) this.#hasWritten(incoming)
    if (incoming > 0) this.chats.noteAnswer(conv, this.threads.of(conv).snapshot().rows)
    if (incoming > 0 && !this.#attention.isAtEnd) this.change({ newBelow: newBelow + incoming })
    this.markNewestRead()
  }
}
