import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import type { OutboxStorage } from '#shared/outboxStorage.ts'
import { Store } from '#shared/Store.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { OtherWindows } from '../left/OtherWindows.ts'
import type { PendingUserMessage } from '../model.ts'
import { isRecordingIn } from './enclosures/isRecordingIn.ts'
import type { LeavingNotes } from './LeavingNotes.ts'
import { loadPendingMessages, storedForm } from './storedMessages.ts'
import { withoutCredentials } from './userInput.ts'

/** A conversation that is opened again writes to the list of the one before, so their changes take turns. */
const turnsAt = new WeakMap<OutboxStorage, ReturnType<typeof oneAfterAnother>>()

interface PendingInsertsView {
  items: readonly PendingUserMessage[]
}

/**
 * Messages on their way to the computer, in the order in which they were sent, each kept until the transcript shows
 * that it arrived. Whatever happens to the app meanwhile, they are still here when the conversation is opened again.
 */
export class PendingInsertStore extends Store<PendingInsertsView> {
  /** In which order they were sent: some are stored before they are shown. */
  #order: readonly string[] = []
  /** Messages that arrived or went back to the user: nothing brings them here again. */
  readonly #retired = new Set<string>()
  /** Messages that somebody else has sent. */
  readonly #found = new Set<string>()
  /** Each begins a turn or is being cancelled, so that nobody else sends it too. */
  readonly #withTurn = new Set<string>()
  readonly #inTurn: ReturnType<typeof oneAfterAnother>
  #stored: readonly PendingUserMessage[] = []
  #isLoaded = false
  #beingKept = 0

  constructor(
    private readonly storage: OutboxStorage,
    private readonly key: string,
    private readonly notes: Pick<LeavingNotes, 'read' | 'add' | 'remove'>,
    private readonly others: Pick<OtherWindows, 'areAtWork' | 'haveTaken' | 'takeFrom'>,
    /** Runs once this window brings what was stored, before anybody asks after it. */
    private readonly loaded = () => {},
  ) {
    super({ items: [] })
    this.#inTurn = turnsAt.get(storage) ?? oneAfterAnother()
    turnsAt.set(storage, this.#inTurn)
    void this.load()
  }

  /** Shows what was stored, unless another window is bringing it; false when the storage refuses. */
  async load() {
    const isElsewhere = !this.#isLoaded && (await this.others.areAtWork())
    return this.#inTurn(() => this.#read(!isElsewhere))
  }

  /** Finds what another window has left here. */
  readAgain() {
    this.#isLoaded = false
    return this.load()
  }

  /** All that is on its way, whichever window brings it. */
  async everywhere() {
    await this.#inTurn(() => this.#read())
    return [...this.#stored, ...this.snapshot().items]
  }

  /** The message as it is by now: an earlier visit that sent it may just have named its files, or put it into words. */
  async latest(entry: PendingUserMessage): Promise<PendingUserMessage> {
    if (!this.#found.has(entry.id)) return entry
    await this.#inTurn(() => this.#read())
    const { text, audio = entry.audio } = this.#stored.find(({ id }) => id === entry.id) ?? entry
    // What is stored has lost its secrets.
    const isSame = text === withoutCredentials(entry).text
    const latest = { ...entry, ...(!isSame && { text }), ...(audio && { audio }) }
    if (this.#isShown(entry.id)) this.#show(latest)
    return latest
  }

  /** No other window brings the message from now on. */
  take = (id: string) => this.others.takeFrom([id])

  /** Whether another window has taken a message over. */
  isTaken = (id: string) => this.others.haveTaken(id)

  /** Whether another window brings a message, and has taken it over while this one slept. Then it is out of sight here. */
  isElsewhere(id: string) {
    const isTaken = this.isTaken(id)
    if (isTaken) this.#remove(new Set([id]))
    return isTaken
  }

  /** What other windows have taken back from the computer is out of sight here. */
  leaveToOthers() {
    const taken = this.snapshot().items.filter((entry) => !hasBegun(entry) && this.isTaken(entry.id))
    this.#remove(new Set(taken.map(({ id }) => id)))
  }

  /** What was sent before the app started is known. */
  get isLoaded() {
    return this.#isLoaded
  }

  isRetired = (id: string) => this.#retired.has(id)

  /** The messages that still have to be brought to the computer, or asked about once more. */
  get undelivered() {
    return this.snapshot().items.filter(
      (entry) =>
        entry.state !== 'rejected' &&
        (!entry.legacy || entry.state === 'unknown') &&
        !hasBegun(entry) &&
        !this.#withTurn.has(entry.id),
    )
  }

  /** Those with which a turn began that nobody here follows from its beginning. */
  get begun() {
    return this.snapshot().items.filter((entry) => hasBegun(entry) && !this.#withTurn.has(entry.id))
  }

  /** Whether it is one of them, and nobody else is about to send or cancel it. */
  isDue = (id: string) => [...this.undelivered, ...this.begun].some((message) => message.id === id)

  /** Those of which the computer hasn't said anything. */
  get unconfirmed() {
    return this.undelivered.filter(({ state }) => state === 'unknown')
  }

  /** Messages are being stored that may not be in sight yet. */
  get isKeeping() {
    return this.#beingKept > 0
  }

  /** Runs the task, such as a turn that begins with the message, while nobody else may bring it. */
  async inTurn<T>(id: string, task: () => Promise<T>): Promise<T> {
    this.#withTurn.add(id)
    try {
      return await task()
    } finally {
      this.#withTurn.delete(id)
    }
  }

  /** Takes a message down at once; false when there is no room for that. One that was taken back may be sent again. */
  note(entry: PendingUserMessage) {
    this.#retired.delete(entry.id)
    // Another window may have had it before it waited for a turn.
    if (this.others.haveTaken(entry.id)) this.others.takeFrom([entry.id])
    if (!this.#order.includes(entry.id)) this.#order = [...this.#order, entry.id]
    return this.notes.add(entry)
  }

  /** Stores a message; false when it couldn't be. With `optimistic` it is shown in any case. */
  async keep(entry: PendingUserMessage, { optimistic = false } = {}): Promise<boolean> {
    this.#beingKept++
    if (optimistic) this.#show(entry)
    const isKept = await this.#inTurn(async () => {
      if (!(await this.#read())) return false
      if (this.#retired.has(entry.id) || this.isElsewhere(entry.id)) return true
      const isStored = await this.#write((stored) =>
        stored.some(({ id }) => id === entry.id) ? replaced(stored, entry) : [...stored, entry],
      )
      // One in sight may have reached the computer meanwhile.
      if (isStored && !this.#isShown(entry.id)) this.#show(entry)
      return isStored
    })
    this.#beingKept--
    return isKept
  }

  /** Notes what became of a message, unless it has left meanwhile; false when that isn't stored. */
  async update(entry: PendingUserMessage): Promise<boolean> {
    if (!this.#isShown(entry.id)) return false
    this.#show(entry)
    return this.#inTurn(
      async () =>
        (await this.#read()) &&
        this.#holds(entry.id) &&
        !this.isElsewhere(entry.id) &&
        // An earlier visit may be at work on it still, and not know that it was sent since.
        (await this.#write((stored) =>
          stored.map((other) => (other.id === entry.id ? { ...other, ...entry } : other)),
        )) &&
        // Another window may have read it as it was meanwhile.
        !this.isElsewhere(entry.id),
    )
  }

  /** The messages arrived, or were taken back: they are never shown or sent again. */
  retire(...ids: readonly string[]) {
    const gone = ids.filter((id) => !this.#retired.has(id))
    for (const id of gone) this.#retired.add(id)
    this.letGo(gone)
  }

  /** The messages wait on this phone by now, and any window may send them again. */
  letGo(ids: readonly string[]) {
    const gone = new Set(ids)
    if (gone.size === 0) return
    this.#order = this.#order.filter((id) => !gone.has(id))
    this.notes.remove([...gone])
    this.#remove(gone)
    // In one go: another window that reads it right after this one is done mustn't find the message.
    void this.#inTurn(() => this.#write((stored) => stored.filter((entry) => !gone.has(entry.id))))
  }

  /** Retires what the transcript shows as read; `find` knows a message there. */
  retireShown(find: (entry: PendingUserMessage) => SessionMessage | undefined) {
    for (const entry of this.snapshot().items)
      if (!pendingStillShown(entry, find(entry))) this.retire(entry.id)
  }

  #holds = (id: string) => this.#stored.some((entry) => entry.id === id)

  #isShown = (id: string) => this.snapshot().items.some((entry) => entry.id === id)

  #remove(ids: ReadonlySet<string>) {
    const { items } = this.snapshot()
    if (items.some(({ id }) => ids.has(id))) this.change({ items: items.filter(({ id }) => !ids.has(id)) })
  }

  #show(entry: PendingUserMessage) {
    if (this.#retired.has(entry.id) || this.others.haveTaken(entry.id)) return
    const { items } = this.snapshot()
    if (this.#isShown(entry.id)) return this.change({ items: replaced(items, entry) })
    const later = this.#order.slice(this.#order.indexOf(entry.id) + 1)
    const found = this.#order.includes(entry.id) ? items.findIndex(({ id }) => later.includes(id)) : -1
    const place = found < 0 ? items.length : found
    this.change({ items: [...items.slice(0, place), entry, ...items.slice(place)] })
  }

  /** Before each change: the conversation may have been opened again meanwhile, and more been stored. */
  async #read(isLoading = false) {
    try {
      this.#stored = this.#withNotes(await this.storage.get(this.key))
      if (this.#isLoaded || !isLoading) return true
      this.#isLoaded = true
      // One that was taken back from the computer went with its window.
      const isOurs = (entry: PendingUserMessage) =>
        entry.state === 'unknown' || hasBegun(entry) || this.isTaken(entry.id)
      this.others.takeFrom(this.#stored.filter(isOurs).map(({ id }) => id))
      const { items } = this.snapshot()
      const earlier = this.#stored.filter(
        ({ id }) => !this.#retired.has(id) && !items.some((item) => item.id === id),
      )
      for (const { id } of earlier) this.#found.add(id)
      this.change({ items: [...earlier, ...items] })
      this.loaded()
      return true
    } catch {
      return false
    }
  }

  #withNotes(text: string | undefined) {
    const kept = loadPendingMessages(text)
    return [...kept, ...this.notes.read().filter(({ id }) => !kept.some((entry) => entry.id === id))]
  }

  /** Changes what is stored by then: other windows have their messages in the same list. */
  async #write(change: (stored: readonly PendingUserMessage[]) => readonly PendingUserMessage[]) {
    let entries: readonly PendingUserMessage[] = []
    try {
      await this.storage.change(this.key, (text) => {
        entries = change(this.#withNotes(text))
        return entries.length > 0 ? JSON.stringify(entries.map(storedForm)) : undefined
      })
      this.notes.remove(entries.map(({ id }) => id))
      return true
    } catch {
      return false
    }
  }
}

/** The computer works on it, or did. */
export const hasBegun = ({ runId, state }: PendingUserMessage) => runId !== undefined && state === 'sent'

/** Whether the message has still to be shown beside the transcript. */
function pendingStillShown({ runId, state, audio }: PendingUserMessage, message: SessionMessage | undefined) {
  if (!message) return true
  if (runId || isRecordingIn(message, audio)) return false
  const wasRead = !message.deliveryUnread && (message.insertedMidRun || message.deliveryConsumed)
  return state !== undefined && !wasRead
}

const replaced = (entries: readonly PendingUserMessage[], entry: PendingUserMessage) =>
  entries.map((other) => (other.id === entry.id ? entry : other))
