import type { ComposerField } from '#composer/composerText.ts'
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { sameAccount } from '#shared/account/names.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { firstUnreadSeqOf } from '../data/chats/unread.ts'
import type { Messaging } from '../data/Messaging.ts'
import { ChatGallery } from '../data/threads/ChatGallery.ts'
import { ChatLayers } from './layers/ChatLayers.ts'
import { chatPages } from './layers/ChatPage.ts'
import { MessageSelection } from './message/MessageSelection.ts'
import { openStacksOf } from './rows/OpenStacks.ts'
import { SelectToHere } from './selection/SelectToHere.ts'
import { MediaClock } from './thread/MediaClock.ts'
import { ThreadWindow } from './thread/ThreadWindow.ts'

const highlightedMs = 2400
const gestureMs = 1500
/** More unread messages than these don't fit on the screen. */
export const mostInSight = 15
/** What fits on a screen. */
const threadWindowSize = () => (globalThis.innerWidth >= 640 ? 24 : 14)
let visits = 0

interface ChatVisitView {
  /** A new chat gets another id with its first message. */
  conv: string
  /** A message to which the user was led. */
  highlighted: number | undefined
  /** Grows each time the user is led to one. */
  jumps: number
  /** What the user hadn't read when it was opened, or came back into sight. */
  firstUnread: UnreadPill | undefined
}

/** Where reading goes on, and how much there was to read. */
interface UnreadPill {
  seq: number
  count: number
}

/**
 * One chat for as long as it is open. What belongs to the screen only, such as a sheet, a selection or the place in
 * the thread, lives here and so can never end up in another chat.
 */
export class ChatVisit extends Store<ChatVisitView> {
  /** Tells one visit from the next, also of the same chat. */
  readonly key = visits++
  readonly layers = new ChatLayers()
  readonly pages = chatPages()
  readonly selection = new MessageSelection()
  readonly selectToHere = new SelectToHere(() => this.selection.snapshot().anchor)
  readonly position = new ThreadPosition(
    () => performance.now(),
    gestureMs,
    () => !this.thread.snapshot().isInPast,
  )
  readonly window = new ThreadWindow(threadWindowSize())
  /** Wakes whatever looks different once media have expired. */
  readonly mediaClock = new MediaClock(systemClock)
  /** The field in which messages are written. */
  readonly field: { current: ComposerField | null } = { current: null }
  /** The element in which the thread scrolls. */
  readonly scroller: { current: HTMLDivElement | null } = { current: null }
  readonly #stops: readonly (() => void)[]
  #hasEnded = false
  #cancelHighlight = () => {}
  /** The last place that the user asked for counts. */
  #way = 0
  /** How far the chat went when the phone was put away, if it was read to its end. */
  #leftAt: number | undefined
  /** The reader has gone up from the end since `firstUnread` was marked. */
  #hasLookedBack = false

  constructor(
    readonly messaging: Messaging,
    conv: string,
  ) {
    const id = messaging.threads.currentId(conv)
    const row = messaging.chats.find(id)
    const seq = row && firstUnreadSeqOf(row)
    const firstUnread = seq ? { seq, count: row.unread } : undefined
    super({ conv: id, highlighted: undefined, jumps: 0, firstUnread })
    this.#stops = [
      messaging.renamed.add((from, to) => {
        if (from === this.conv) this.change({ conv: to })
      }),
      this.mediaClock.subscribe(() => this.layers.closeExpired(this.mediaClock.snapshot().now)),
      messaging.surroundings.onSeen(this.mediaClock.tick),
      messaging.surroundings.onPutAway(() => {
        const { lastSeq = 0 } = messaging.chats.find(this.conv) ?? {}
        if (!this.position.snapshot().away) this.#leftAt ??= Math.max(this.thread.lastServerSeq, lastSeq)
      }),
      this.position.subscribe(() => {
        this.#hasLookedBack ||= this.position.snapshot().away
      }),
      messaging.threads.caughtUp.add((conv, { complete }) => {
        if (complete && conv === this.conv) this.#noteMissed()
      }),
    ]
  }

  /** The thread goes on to its end by itself: where the reader left off stays marked. */
  #noteMissed() {
    const { signIn, surroundings } = this.messaging
    if (this.#leftAt === undefined || surroundings.isHidden()) return
    const { lastServerSeq } = this.thread
    const own = this.thread
      .snapshot()
      .rows.findLast(({ agent, sender }) => !agent && sameAccount(sender, signIn.me))
    const missed = Math.max(this.#leftAt, own?.seq ?? 0) + 1
    this.#leftAt = undefined
    if (lastServerSeq < missed) return
    // Whoever hasn't got to the earlier ones yet still begins there.
    const { firstUnread } = this.snapshot()
    const isAhead = firstUnread && firstUnread.count > mostInSight && !this.#hasLookedBack
    const seq = isAhead ? firstUnread.seq : missed
    this.#hasLookedBack = false
    this.change({ firstUnread: { seq, count: lastServerSeq - seq + 1 } })
  }

  get conv() {
    return this.snapshot().conv
  }

  get thread() {
    return this.messaging.threads.of(this.conv)
  }

  get composer() {
    return this.messaging.sending.composers.of(this.conv)
  }

  /** The one question after a wait: whether the user still looks at this chat. */
  isOpen = () => !this.#hasEnded && this.messaging.signIn.isCurrent()

  /** Brings the thread to light, whatever lies over it. */
  showThread = () => {
    this.layers.closeAll()
    this.pages.closeAll()
    this.messaging.openChat.attend({ way: undefined })
  }

  /** Leads the user to a message, however far back it is; false when that comes to nothing. */
  jumpToMessage = async (seq: number) => {
    const way = ++this.#way
    const { thread } = this
    const place = await thread.jumpToMessage(seq)
    if (!this.isOpen() || way !== this.#way) return false
    this.#tellWhether(place !== undefined)
    if (place === undefined) return false
    const { isInPast, rows } = thread.snapshot()
    if (isInPast) this.selection.end()
    this.#unfoldStackOf(place)
    this.#cancelHighlight()
    this.position.leaveEnd()
    this.window.reveal(rows, place)
    this.change({ highlighted: place, jumps: this.snapshot().jumps + 1 })
    this.#cancelHighlight = systemClock.after(highlightedMs, () => this.change({ highlighted: undefined }))
    return true
  }

  /** A picture in a pile couldn't be seen. It stays unfolded, so that nothing moves away from under the reader. */
  #unfoldStackOf(seq: number) {
    const message = this.thread.find(seq)
    const batch = message?.type === 'file' && parseFileBody(message.body)?.batch
    if (batch) openStacksOf(this.messaging.signIn.me).set(batch.id, true)
  }

  /** Shows a picture among those of the chat; one that isn't in the chat itself stands alone. */
  openImageViewer = (message: ImMessage, isInChat = true) => {
    const rows = isInChat ? this.thread.snapshot().rows : []
    const gallery = ChatGallery.around(this.messaging.signIn.ctl, this.conv, rows, message)
    if (gallery) this.layers.show({ kind: 'images', gallery, isInChat })
  }

  /** Leads the user to the newest message. */
  backToLatest = () => {
    this.#way++
    if (this.thread.snapshot().isInPast) {
      this.selection.end()
      this.thread.backToLatest()
    }
    this.position.scrollToBottom()
  }

  /** Brings older messages in above what the user looks at. */
  loadEarlierMessages = async () => {
    this.position.captureThreadAnchor()
    const isThere = await this.thread.loadOlderMessages()
    if (this.isOpen()) this.#tellWhether(isThere)
  }

  /** Messages that the user has asked for have come, or not. */
  #tellWhether(isThere: boolean) {
    const { notice } = this.messaging
    if (isThere) notice.withdraw(tr('加载失败'))
    else notice.showImNotice(tr('加载失败'))
  }

  end() {
    this.#hasEnded = true
    this.selection.end()
    for (const stop of this.#stops) stop()
    this.#cancelHighlight()
    this.mediaClock.end()
  }
}
