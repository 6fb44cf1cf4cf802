import type { ComposerField } from '#composer/composerText.ts'
import { systemClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { firstUnreadSeqOf } from '../data/chats/unread.ts'
import type { Messaging } from '../data/Messaging.ts'
import { ChatLayers } from './layers/ChatLayers.ts'
import { MessageSelection } from './message/MessageSelection.ts'
import { SelectToHere } from './selection/SelectToHere.ts'

const highlightedMs = 2400
let visits = 0

export interface ChatVisitView {
  /** A new chat gets another id with its first message. */
  conv: string
  /** A message to which the user was led. */
  highlighted: number | undefined
}

/**
 * One chat for as long as it is open. What belongs to the screen only, such as a sheet, a selection or the place in
 * the thread, lives here and so can never end up in another chat.
 */
export class ChatVisit extends Store<ChatVisitView> {
  /** Tells one visit from the next, also of the same chat. */
  readonly key = visits++
  readonly layers = new ChatLayers()
  readonly selection = new MessageSelection()
  readonly selectToHere = new SelectToHere(() => this.selection.snapshot().anchor)
  readonly position = new ThreadPosition(() => performance.now())
  /** The field in which messages are written. */
  readonly field: { current: ComposerField | null } = { current: null }
  /** The element in which the thread scrolls. */
  readonly scroller: { current: HTMLDivElement | null } = { current: null }
  /** What the user hadn't read when it was opened. */
  readonly firstUnread: { seq: number; count: number } | undefined
  readonly #stop: () => void
  #isOver = false
  #cancelHighlight = () => {}

  constructor(
    readonly messaging: Messaging,
    conv: string,
  ) {
    super({ conv: messaging.threads.currentId(conv), highlighted: undefined })
    const row = messaging.chats.find(this.conv)
    const seq = row && firstUnreadSeqOf(row)
    this.firstUnread = seq ? { seq, count: row.unread } : undefined
    this.#stop = messaging.renamed.add((from, to) => {
      if (from === this.conv) this.change({ conv: to })
    })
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
  isOpen = () => !this.#isOver && this.messaging.signIn.isCurrent()

  /** Leads the user to a message, however far back it is. */
  jumpToMessage = async (seq: number) => {
    await this.thread.jumpToMessage(seq)
    if (!this.isOpen()) return
    this.#cancelHighlight()
    this.position.leaveEnd()
    this.change({ highlighted: seq })
    this.#cancelHighlight = systemClock.after(highlightedMs, () => this.change({ highlighted: undefined }))
  }

  end() {
    this.#isOver = true
    this.#stop()
    this.#cancelHighlight()
  }
}
