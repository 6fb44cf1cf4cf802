import { validateImageRef } from '#shared/media/imageRef.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import type { OutboxStorage } from '#shared/outboxStorage.ts'
import { Store } from '#shared/Store.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { PendingMessageState, PendingUserMessage } from '../model.ts'
import { parseStoredList, readStoredInput, withoutCredentials } from './userInput.ts'

const states: readonly unknown[] = ['unknown', 'queued', 'sent', 'rejected'] satisfies PendingMessageState[]

/** A conversation that is opened again writes to the list of the one before, so their changes take turns. */
const turnsAt = new WeakMap<OutboxStorage, ReturnType<typeof oneAfterAnother>>()

export interface PendingInsertsView {
  items: readonly PendingUserMessage[]
}

/**
 * Messages on their way to the computer, each kept until the transcript shows that it arrived. Whatever happens
 * to the app meanwhile, they are still here when the conversation is opened again.
 */
export class PendingInserts extends Store<PendingInsertsView> {
  /** Messages that surely arrived: nothing brings them back. */
  readonly #retired = new Set<string>()
  /** On their way just now, so that nobody else sends them too. */
  readonly #underWay = new Set<string>()
  readonly #inTurn: ReturnType<typeof oneAfterAnother>
  #stored: readonly PendingUserMessage[] = []
  #isLoaded = false

  constructor(
    private readonly storage: OutboxStorage,
    private readonly key: string,
  ) {
    super({ items: [] })
    this.#inTurn = turnsAt.get(storage) ?? oneAfterAnother()
    turnsAt.set(storage, this.#inTurn)
    void this.load()
  }

  /** Shows what was stored; false when the storage refuses. */
  load = () => this.#inTurn(() => this.#read())

  isRetired = (id: string) => this.#retired.has(id)

  /** The messages that still have to be brought to the computer. */
  get undelivered() {
    return this.snapshot().items.filter(
      ({ id, state, legacy }) =>
        state !== 'rejected' && (!legacy || state === 'unknown') && !this.#underWay.has(id),
    )
  }

  /** Runs the task while nobody else may deliver the message. */
  async delivering<T>(id: string, task: () => Promise<T>): Promise<T> {
    this.#underWay.add(id)
    try {
      return await task()
    } finally {
      this.#underWay.delete(id)
    }
  }

  /** Stores a message; false when it couldn't be. With `atOnce` it is shown in any case. */
  keep(entry: PendingUserMessage, { atOnce = false } = {}): Promise<boolean> {
    if (atOnce) this.#show(entry)
    return this.#inTurn(async () => {
      if (!(await this.#read())) return false
      if (this.#retired.has(entry.id)) return true
      const isStored = await this.#write(
        this.#holds(entry.id) ? this.#replaced(entry) : [...this.#stored, entry],
      )
      if (isStored) this.#show(entry)
      return isStored
    })
  }

  /** Notes what became of a message, unless it has left meanwhile. */
  async update(entry: PendingUserMessage) {
    if (!this.snapshot().items.some(({ id }) => id === entry.id)) return
    this.#show(entry)
    await this.#inTurn(async () => {
      if ((await this.#read()) && this.#holds(entry.id)) await this.#write(this.#replaced(entry))
    })
  }

  /** The message arrived, or was taken back: it is never shown or sent again. */
  retire(id: string) {
    if (this.#retired.has(id)) return
    this.#retired.add(id)
    this.change({ items: this.snapshot().items.filter((entry) => entry.id !== id) })
    void this.#inTurn(async () => {
      if ((await this.#read()) && this.#holds(id))
        await this.#write(this.#stored.filter((entry) => entry.id !== id))
    })
  }

  /** Retires what the transcript shows as read. */
  retireShown(messages: readonly SessionMessage[]) {
    for (const entry of this.snapshot().items) if (!pendingStillShown(entry, messages)) this.retire(entry.id)
  }

  #holds = (id: string) => this.#stored.some((entry) => entry.id === id)

  #replaced = (entry: PendingUserMessage) =>
    this.#stored.map((other) => (other.id === entry.id ? entry : other))

  #show(entry: PendingUserMessage) {
    if (this.#retired.has(entry.id)) return
    this.change({ items: [...this.snapshot().items.filter(({ id }) => id !== entry.id), entry] })
  }

  /** Before each change: the conversation may have been opened again meanwhile, and more been stored. */
  async #read() {
    try {
      this.#stored = parseStoredList(await this.storage.get(this.key), readPendingMessage)
      if (this.#isLoaded) return true
      this.#isLoaded = true
      const { items } = this.snapshot()
      const earlier = this.#stored.filter(
        ({ id }) => !this.#retired.has(id) && !items.some((item) => item.id === id),
      )
      this.change({ items: [...earlier, ...items] })
      return true
    } catch {
      return false
    }
  }

  async #write(entries: readonly PendingUserMessage[]) {
    try {
      if (entries.length === 0) await this.storage.remove(this.key)
      else await this.storage.set(this.key, JSON.stringify(entries.map(storedForm)))
      return true
    } catch {
      return false
    }
  }
}

/** Whether the message has still to be shown beside the transcript. */
export function pendingStillShown({ id, state }: PendingUserMessage, messages: readonly SessionMessage[]) {
  const message = messages.find((candidate) => candidate.id === id)
  if (!message) return true
  const wasRead = !message.deliveryUnread && (message.insertedMidRun || message.deliveryConsumed)
  return state !== undefined && !wasRead
}

export const hasSameImagesAsRefs = ({ images = [], imageRefs = [] }: PendingUserMessage) =>
  images.length > 0 && images.length === imageRefs.length && imageRefs.every((ref) => validateImageRef(ref))

function storedForm(entry: PendingUserMessage) {
  const { images, ...others } = withoutCredentials(entry)
  return hasSameImagesAsRefs(entry) || !images?.length ? others : { ...others, images }
}

function readPendingMessage(value: unknown): PendingUserMessage | undefined {
  const input = readStoredInput(value)
  if (!input) return undefined
  const { state, legacy, at } = value as Record<string, unknown>
  return {
    ...input,
    ...(states.includes(state) && { state: state as PendingMessageState }),
    ...(legacy === true && { legacy }),
    ...(typeof at === 'number' && { at }),
  }
}
