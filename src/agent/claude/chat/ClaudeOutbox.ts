import type { LocalQueueEntry } from '#agent/chat/model.ts'
import type { ComposerDraft, DraftView } from '#agent/chat/sending/ComposerDraft.ts'
import type { LocalQueue } from '#agent/chat/sending/LocalQueue.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import {
  type ClaudeOwner,
  newChatName,
  newChatsWaiting,
  openClaudeDraft,
  openClaudeQueue,
} from './claudeStores.ts'
import type { ClaudeSurroundings } from './claudeSurroundings.ts'

interface ClaudeOutboxView {
  draft: ComposerDraft
  queue: LocalQueue
}

/** New chats whose session is being made: what waits there is for that session. */
const makingSession = new Set<string>()
/** Tells that a queue has come to a session from the chat that has made it. */
const arrivals = new Listeners<[owner: ClaudeOwner]>()

/** What somebody writes in a chat, from the composer until the computer has it. */
export class ClaudeOutbox extends Store<ClaudeOutboxView> {
  /** Under which name the phone keeps what waits here. */
  readonly #chat: string
  #departures: ReturnType<typeof openClaudeQueue>['departures']
  /** What was in the composer, for messages that were to leave from there at once. */
  readonly #typed = new Map<string, DraftView>()

  constructor(
    private readonly owner: ClaudeOwner,
    private readonly around: ClaudeSurroundings,
  ) {
    const chat = owner.session ?? newChatName(around.newId())
    const { departures, queue } = openClaudeQueue(owner, chat, around)
    super({ draft: openClaudeDraft(owner, around), queue })
    this.#chat = chat
    this.#departures = departures
  }

  /** The composer's message goes to the end of the queue. */
  add({ isNext }: { isNext: boolean }) {
    const { draft, queue } = this.snapshot()
    const id = this.around.newId()
    const typed = draft.take()
    queue.add(id, { text: typed.text.trim(), images: typed.attachments.map(({ image }) => image) })
    draft.letGo(typed)
    if (isNext) this.#typed.set(id, typed)
  }

  /** The message whose turn it is. */
  next() {
    const { queue } = this.snapshot()
    return queue.snapshot().held ? undefined : queue.begin(this.#hasLeft)
  }

  /** It leaves the phone. Whether it arrived can be told by what is known to have been there before. */
  leaves(id: string, known: readonly string[]) {
    this.#departures.note(id, known)
  }

  #hasLeft = (id: string) => this.#departures.read(id) !== undefined

  /** A message that left and was never heard of, because the app ended. */
  get departed() {
    const entry = this.snapshot()
      .queue.snapshot()
      .entries.find(({ id }) => this.#hasLeft(id))
    return entry && { entry, known: this.#departures.read(entry.id) ?? [] }
  }

  /** It surely didn't arrive. */
  forgetDeparture(id: string) {
    this.#departures.forget(id)
  }

  /** The computer has it. */
  letGo(id: string) {
    this.#departures.forget(id)
    this.#typed.delete(id)
    this.snapshot().queue.remove(id)
  }

  /** It surely didn't begin, and leaves again; or else it waits for the user, in the composer if it came from there. */
  giveBack({ id, text, images }: LocalQueueEntry, { leavesAgain }: { leavesAgain: boolean }) {
    const { draft, queue } = this.snapshot()
    const typed = this.#typed.get(id)
    this.#departures.forget(id)
    this.#typed.delete(id)
    if (!leavesAgain && typed && draft.restore(typed)) return queue.remove(id)
    queue.addFirst(id, { text, images })
    queue.hold(!leavesAgain)
  }

  /** It may have begun: it never leaves again by itself, but returns to the composer, below what stands there. */
  takeBack(entry: LocalQueueEntry) {
    this.#write(entry)
    this.letGo(entry.id)
  }

  #write({ text, images }: LocalQueueEntry) {
    const { draft } = this.snapshot()
    draft.write([draft.snapshot().text, text].filter((part) => part.trim()).join('\n\n'))
    for (const image of images) draft.attach(image)
  }

  /**
   * What waited for new sessions that never came returns to the composer: it mustn't begin another one. A message that had
   * left already waits here until somebody knows what became of it.
   */
  async takeOver(isWanted: () => boolean) {
    const { owner, around } = this
    const leftBehind = newChatsWaiting(owner.device, around.storage).filter(
      (chat) => chat !== this.#chat && !makingSession.has(chat),
    )
    await Promise.all(
      leftBehind.map(async (chat) => {
        const { departures, queue } = openClaudeQueue(owner, chat, around)
        this.#empty(queue, departures)
        await queue.loadPictures()
        if (isWanted()) this.#empty(queue, departures)
      }),
    )
  }

  /** Takes over what is there with all its pictures. */
  #empty(from: LocalQueue, departures: ReturnType<typeof openClaudeQueue>['departures']) {
    for (const entry of from.snapshot().entries.filter(({ leftOut }) => !leftOut)) {
      const { id, text, images } = entry
      const known = departures.read(id)
      if (known) {
        this.leaves(id, known)
        this.snapshot().queue.add(id, { text, images })
      } else this.#write(entry)
      departures.forget(id)
      from.remove(id)
    }
  }

  /** As long as this lasts, what waits here is for the session that is being made. */
  async whileMakingSession<Result>(making: () => Promise<Result>) {
    makingSession.add(this.#chat)
    try {
      return await making()
    } finally {
      makingSession.delete(this.#chat)
    }
  }

  /** The new session has its own place on the phone: what waits moves there, and what is being written. */
  moveTo(session: string, { withDraft }: { withDraft: boolean }) {
    const { draft, queue } = this.snapshot()
    const owner = { ...this.owner, session }
    const { departures, ...stores } = openClaudeQueue(owner, session, this.around)
    const view = { ...stores, draft: openClaudeDraft(owner, this.around) }
    const waiting = queue.snapshot().entries.filter(({ id }) => !this.#hasLeft(id))
    for (const { id, text, images } of waiting) view.queue.add(id, { text, images })
    if (withDraft) {
      const { text, attachments } = draft.snapshot()
      view.draft.write(text)
      for (const { image } of attachments) view.draft.attach(image)
      void view.draft.loadImages()
    }
    this.#departures = departures
    this.change(view)
    for (const { id } of waiting) queue.remove(id)
    if (withDraft) draft.letGo(draft.take())
    else if (waiting.length > 0) arrivals.tell(owner)
  }

  /** Calls back when the chat that has made this session was left, and what waited there waits here now. */
  onQueueArrived = (listener: () => void) =>
    arrivals.add(({ device, session }) => {
      if (!session || session !== this.owner.session || device !== this.owner.device) return
      const { queue } = openClaudeQueue(this.owner, session, this.around)
      this.change({ queue })
      void queue.loadPictures().then(listener)
    })
}
