import type { LocalQueueEntry } from '#agent/chat/model.ts'
import type { DraftView } from '#agent/chat/sending/ComposerDraft.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import { type ClaudeOwner, type ClaudeStores, type Departed, openClaudeStores } from './claudeStores.ts'
import type { ClaudeSurroundings } from './claudeSurroundings.ts'

/** Computers whose new session is being made: what waits for it belongs to no other new chat. */
const makingSession = new Set<string>()
/** Tells that a queue has come to a session from the chat that has made it. */
const arrivals = new Listeners<[owner: ClaudeOwner]>()

/** What somebody writes in a chat, from the composer until the computer has it. */
export class ClaudeOutbox extends Store<Pick<ClaudeStores, 'draft' | 'queue'>> {
  #departure: ClaudeStores['departure']
  /** What was in the composer, for messages that were to leave from there at once. */
  readonly #typed = new Map<string, DraftView>()
  /** What waited for a new session that never came: it mustn't begin another one. */
  readonly #leftBehind: readonly string[]

  constructor(
    private readonly owner: ClaudeOwner,
    private readonly around: ClaudeSurroundings,
  ) {
    const isBeside = owner.session === undefined && makingSession.has(owner.device)
    const { departure, ...stores } = openClaudeStores(owner, around, isBeside)
    super(stores)
    this.#departure = departure
    const waiting = stores.queue.snapshot().entries.map(({ id }) => id)
    this.#leftBehind = owner.session === undefined ? waiting : []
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
    return queue.snapshot().held ? undefined : queue.begin((id) => this.#leftBehind.includes(id))
  }

  /** It leaves the phone. Whether it arrived can be told by what is known to have been there before. */
  leaves(departed: Departed) {
    this.#departure.note(departed)
  }

  /** The message that left and was never heard of, because the app ended. */
  get lastDeparted() {
    const departed = this.#departure.read()
    const { entries } = this.snapshot().queue.snapshot()
    const entry = entries.find(({ id }) => id === departed?.id)
    return departed && entry && { entry, known: departed.known }
  }

  forgetDeparture() {
    this.#departure.forget()
  }

  /** The computer has it. */
  letGo(id: string) {
    this.#departure.forget()
    this.#typed.delete(id)
    this.snapshot().queue.remove(id)
  }

  /** It surely didn't begin, and leaves again; or else it waits for the user, in the composer if it came from there. */
  giveBack({ id, text, images }: LocalQueueEntry, { leavesAgain }: { leavesAgain: boolean }) {
    const { draft, queue } = this.snapshot()
    const typed = this.#typed.get(id)
    this.#departure.forget()
    this.#typed.delete(id)
    if (!leavesAgain && typed && draft.restore(typed)) return queue.remove(id)
    queue.addFirst(id, { text, images })
    queue.hold(!leavesAgain)
  }

  /** What was left behind returns to the composer, all but one message. */
  emptyLeftBehind(except?: string) {
    for (const id of this.#leftBehind) if (id !== except) this.takeBack(id)
  }

  /** A message returns to the composer, below what stands there. */
  takeBack(id: string) {
    const { draft, queue } = this.snapshot()
    const entry = queue.snapshot().entries.find((one) => one.id === id)
    if (!entry) return
    draft.write([draft.snapshot().text, entry.text].filter((text) => text.trim()).join('\n\n'))
    for (const image of entry.images) draft.attach(image)
    queue.remove(id)
  }

  /** As long as this lasts, what waits here is for the session that is being made. */
  async whileMakingSession<Result>(making: () => Promise<Result>) {
    makingSession.add(this.owner.device)
    try {
      return await making()
    } finally {
      makingSession.delete(this.owner.device)
    }
  }

  /** The new session has its own place on the phone: what waits moves there, and what is being written. */
  moveTo(session: string, { withDraft }: { withDraft: boolean }) {
    const { draft, queue } = this.snapshot()
    const owner = { ...this.owner, session }
    const { departure, ...stores } = openClaudeStores(owner, this.around)
    const waiting = queue.snapshot().entries.filter(({ id }) => !this.#leftBehind.includes(id))
    for (const { id, text, images } of waiting) stores.queue.add(id, { text, images })
    if (withDraft) {
      const { text, attachments } = draft.snapshot()
      stores.draft.write(text)
      for (const { image } of attachments) stores.draft.attach(image)
      void stores.draft.loadImages()
    }
    this.#departure = departure
    this.change(stores)
    for (const { id } of waiting) queue.remove(id)
    if (withDraft) draft.letGo(draft.take())
    else if (waiting.length > 0) arrivals.tell(owner)
  }

  /** Calls back when the chat that has made this session was left, and what waited there waits here now. */
  onQueueArrived = (listener: () => void) =>
    arrivals.add(({ device, session }) => {
      if (session !== this.owner.session || device !== this.owner.device) return
      const { queue } = openClaudeStores(this.owner, this.around)
      this.change({ queue })
      void queue.loadPictures().then(listener)
    })
}
