import type { KeyValueStore } from '#platform/keyValue.ts'
import { Store } from '#shared/Store.ts'
import type { LocalQueueEntry, UserInput } from '../model.ts'
import { hasContent, parseStoredList, readStoredInput, withoutCredentials } from './userInput.ts'

export interface LocalQueueView {
  entries: readonly LocalQueueEntry[]
  /** The messages wait until the user lets them go on. */
  held: boolean
}

const longestStored = 1536 * 1024

/** Messages that wait on this phone for the end of the present turn: first in, first out. */
export class LocalQueue extends Store<LocalQueueView> {
  constructor(
    private readonly storage: KeyValueStore,
    private readonly key: string,
    private readonly account: string,
  ) {
    // What another account left here is neither shown nor sent, but stays stored for it.
    const isOwn = (entry: LocalQueueEntry) => !entry.account || entry.account === account
    super({ entries: loadLocalQueue(storage, key).filter(isOwn), held: false })
  }

  /**
   * Takes the first message out of sight for its turn; it stays stored until it is safe elsewhere. One that is being
   * rewritten is passed over.
   */
  begin(isRewritten: (id: string) => boolean = () => false): LocalQueueEntry | undefined {
    const { entries } = this.snapshot()
    const first = entries.find(({ id }) => !isRewritten(id))
    if (first) this.change({ entries: without(entries, first.id) })
    return first
  }

  /** The message is in other hands. */
  letGo(id: string) {
    this.#store((entries) => without(entries, id))
  }

  /** The message didn't leave: it comes back and waits for the user. */
  giveBack({ id, ...input }: LocalQueueEntry) {
    this.addFirst(id, input)
    this.hold()
  }

  add(id: string, input: UserInput) {
    this.#change((entries) => [...entries, this.#entry(id, input)])
  }

  addFirst(id: string, input: UserInput) {
    this.#change((entries) => [this.#entry(id, input), ...without(entries, id)])
  }

  remove(id: string) {
    this.#change((entries) => without(entries, id))
  }

  moveToFront(id: string) {
    this.#change((entries) => [...entries.filter((entry) => entry.id === id), ...without(entries, id)])
  }

  rewrite(id: string, text: string) {
    this.#change((entries) => entries.map((entry) => (entry.id === id ? { ...entry, text } : entry)))
  }

  hold(held = true) {
    this.change({ held })
  }

  #entry = (id: string, input: UserInput): LocalQueueEntry => ({
    ...input,
    id,
    images: input.images ?? [],
    ...(this.account && { account: this.account }),
  })

  #change(change: QueueChange) {
    this.change({ entries: change(this.snapshot().entries) })
    this.#store(change)
  }

  /** Changes what is stored by now: a conversation that was closed in mid-turn mustn't undo what came since. */
  #store(change: QueueChange) {
    const shown = new Map(this.snapshot().entries.map((entry) => [entry.id, entry]))
    const stored = change(loadLocalQueue(this.storage, this.key))
    // The shown ones still have the images that didn't fit into the storage.
    const whole = stored.map((entry) => shown.get(entry.id) ?? entry)
    saveChatQueue(this.storage, this.key, whole)
  }
}

type QueueChange = (entries: readonly LocalQueueEntry[]) => readonly LocalQueueEntry[]

const without = (entries: readonly LocalQueueEntry[], id: string) =>
  entries.filter((entry) => entry.id !== id)

export const loadLocalQueue = (storage: KeyValueStore, key: string): LocalQueueEntry[] =>
  parseStoredList(storage.get(key), (value) => {
    const input = readStoredInput(value)
    if (!input) return undefined
    const { images, account } = value as { images?: unknown; account?: unknown }
    if (!Array.isArray(images)) return undefined
    return { ...input, images: input.images ?? [], ...(typeof account === 'string' && { account }) }
  })

/** A list that is too long for the phone's storage is kept without the bytes of its images. */
export function saveChatQueue(storage: KeyValueStore, key: string, entries: readonly LocalQueueEntry[]) {
  if (entries.length === 0) return storage.remove(key)
  const clean = entries.map(withoutCredentials)
  const text = JSON.stringify(clean)
  const isTooLong = text.length > longestStored
  storage.set(key, isTooLong ? JSON.stringify(clean.map((entry) => ({ ...entry, images: [] }))) : text)
}

/** An entry whose images didn't fit into the storage may have nothing left to send. */
export const isEmptied = (entry: LocalQueueEntry) => !hasContent(entry)
