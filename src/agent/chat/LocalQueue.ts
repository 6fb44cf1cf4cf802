import type { KeyValueStore } from '#platform/keyValue.ts'
import type { LocalQueueEntry, UserInput } from './model.ts'
import { Store } from './Store.ts'
import { hasContent, parseStoredList, readStoredInput, withoutCredentials } from './userInput.ts'

export interface LocalQueueView {
  entries: readonly LocalQueueEntry[]
  /** The messages wait until the user lets them go on. */
  held: boolean
}

const longestStored = 1536 * 1024

/** Messages that wait on this phone for the end of the present turn: first in, first out. */
export class LocalQueue extends Store<LocalQueueView> {
  /** What another account left here: neither shown nor sent, but kept for it. */
  readonly #others: readonly LocalQueueEntry[]

  #begun: LocalQueueEntry | undefined

  constructor(
    private readonly storage: KeyValueStore,
    private readonly key: string,
    private readonly account: string,
  ) {
    const stored = loadLocalQueue(storage, key)
    const isOwn = (entry: LocalQueueEntry) => !entry.account || entry.account === account
    super({ entries: stored.filter(isOwn), held: false })
    this.#others = stored.filter((entry) => !isOwn(entry))
  }

  /** Takes the first message out of sight for its turn; it stays stored until it is safe elsewhere. */
  begin(): LocalQueueEntry | undefined {
    const [first, ...others] = this.snapshot().entries
    if (!first) return undefined
    this.#begun = first
    this.#set(others)
    return first
  }

  /** The message that was begun is in other hands. */
  letGo() {
    if (!this.#begun) return
    this.#begun = undefined
    this.#set(this.snapshot().entries)
  }

  /** The message didn't leave: it comes back and waits for the user. */
  giveBack({ id, ...input }: LocalQueueEntry) {
    this.#begun = undefined
    this.addFirst(id, input)
    this.hold()
  }

  add(id: string, input: UserInput) {
    this.#set([...this.snapshot().entries, this.#entry(id, input)])
  }

  addFirst(id: string, input: UserInput) {
    this.#set([this.#entry(id, input), ...this.#without(id)])
  }

  remove(id: string) {
    this.#set(this.#without(id))
  }

  moveToFront(id: string) {
    const entry = this.snapshot().entries.find((candidate) => candidate.id === id)
    if (entry) this.#set([entry, ...this.#without(id)])
  }

  rewrite(id: string, text: string) {
    this.#set(this.snapshot().entries.map((entry) => (entry.id === id ? { ...entry, text } : entry)))
  }

  hold(held = true) {
    this.change({ held })
  }

  #without = (id: string) => this.snapshot().entries.filter((entry) => entry.id !== id)

  #entry = (id: string, input: UserInput): LocalQueueEntry => ({
    ...input,
    id,
    images: input.images ?? [],
    ...(this.account && { account: this.account }),
  })

  #set(entries: readonly LocalQueueEntry[]) {
    this.change({ entries })
    const begun = this.#begun ? [this.#begun] : []
    saveChatQueue(this.storage, this.key, [...this.#others, ...begun, ...entries])
  }
}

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
