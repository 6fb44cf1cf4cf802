import type { Clock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import type { OutboxStorage } from '#shared/outboxStorage.ts'
import { fieldsOf, filledText, readRows } from '#shared/records.ts'
import { readQueuedMessage, type SendQueueEntry } from './queuedMessages.ts'

const imSendQueuePrefix = 'tovra.im.sendq.'
export const imSendQueueKey = (account: string) => imSendQueuePrefix + account
const unreadableKey = (account: string) => `${imSendQueueKey(account)}|unreadable`
const apartKey = (account: string) => `${imSendQueueKey(account)}|apart`

export type QueueEdit = (entries: readonly SendQueueEntry[]) => readonly SendQueueEntry[]

class UnreadableQueue extends Error {}

/** What has happened to the list while the phone's database couldn't be opened. */
interface Apart {
  /** New or changed. */
  entries: readonly SendQueueEntry[]
  gone: readonly string[]
}

function joined(stored: readonly SendQueueEntry[], { entries, gone }: Apart): readonly SendQueueEntry[] {
  const later = new Map(entries.map((entry) => [entry.clientId, entry]))
  const kept = stored
    .filter(({ clientId }) => !gone.includes(clientId))
    .map((entry) => later.get(entry.clientId) ?? entry)
  for (const { clientId } of kept) later.delete(clientId)
  return [...kept, ...later.values()]
}

/** The unsent messages of an account as they lie on the phone, where all windows of the app change them. */
export class KeptQueue {
  /** What has happened and couldn't be stored: it holds for all that is read since, and is stored as soon as that works. */
  #owed: readonly QueueEdit[] = []
  /** The list in the database as this window last knew it. */
  #known: readonly SendQueueEntry[] = []
  /** Whether the database has ever told what earlier runs of the app have left. */
  isWhole = false

  constructor(
    private readonly asyncStorage: Pick<OutboxStorage, 'change' | 'get' | 'set'>,
    private readonly account: string,
    private readonly clock: Clock,
    /** Goes on with the list while the database can't be opened. */
    private readonly small: KeyValueStore,
  ) {}

  async read(): Promise<readonly SendQueueEntry[]> {
    const stored = await this.asyncStorage.get(imSendQueueKey(this.account)).then(
      (text) => ({ text }),
      () => undefined,
    )
    return stored ? this.#read(stored.text, this.#owed) : this.#complete(this.#owed)
  }

  /** The answer is what is stored now. Fails when the phone can't store it. */
  async change(edit: QueueEdit): Promise<readonly SendQueueEntry[]> {
    try {
      return await this.#change(edit)
    } catch (error) {
      if (!(error instanceof UnreadableQueue)) return this.#changeApart(edit, error)
      await this.#layAside()
      return this.#change(edit)
    }
  }

  /** Notes what has happened already, whether the phone can store it now or not. */
  async note(edit: QueueEdit): Promise<readonly SendQueueEntry[]> {
    try {
      return await this.change(edit)
    } catch {
      this.#owed = [...this.#owed, edit]
      return this.read()
    }
  }

  /** Whether a text, such as the key of a file, stands anywhere in them, also in what can't be read any more. */
  async finder(): Promise<(text: string) => boolean> {
    const keys = [imSendQueueKey(this.account), unreadableKey(this.account)]
    const stored = await Promise.all(keys.map(this.asyncStorage.get))
    const apart = this.small.get(apartKey(this.account))
    return (text) => [...stored, apart].some((one) => one?.includes(text))
  }

  async #change(edit: QueueEdit) {
    const owed = this.#owed
    let entries: readonly SendQueueEntry[] = []
    let apart: string | undefined
    await this.asyncStorage.change(imSendQueueKey(this.account), (text) => {
      apart = this.small.get(apartKey(this.account))
      entries = edit(this.#read(text, owed))
      return entries.length ? JSON.stringify(entries) : undefined
    })
    this.#owed = this.#owed.filter((one) => !owed.includes(one))
    this.#known = entries
    // Another window may still be without the database.
    if (apart === this.small.get(apartKey(this.account))) this.small.remove(apartKey(this.account))
    return entries
  }

  #changeApart(edit: QueueEdit, error: unknown) {
    const apart = this.#apart()
    const stored = joined(this.#known, apart)
    const entries = [...this.#owed, edit].reduce((all, one) => one(all), stored)
    const ids = new Set(entries.map(({ clientId }) => clientId))
    const next: Apart = {
      entries: entries.filter((entry) => apart.entries.includes(entry) || !stored.includes(entry)),
      gone: [...apart.gone, ...stored.map(({ clientId }) => clientId)].filter((id) => !ids.has(id)),
    }
    if (!this.small.set(apartKey(this.account), JSON.stringify(next))) throw error
    this.#owed = []
    // Another window may move what lies apart into the database, out of this one's sight.
    this.#known = entries
    return entries
  }

  #apart(): Apart {
    const { entries, gone } = fieldsOf(parseJson(this.small.get(apartKey(this.account)) ?? ''))
    return {
      entries: readRows(entries, (value) => readQueuedMessage(value, this.clock.now())),
      gone: readRows(gone, filledText),
    }
  }

  /** Makes room for a new list. */
  async #layAside() {
    const key = imSendQueueKey(this.account)
    const text = await this.asyncStorage.get(key)
    if (text !== undefined) await this.asyncStorage.set(unreadableKey(this.account), text)
    await this.asyncStorage.change(key, (now) => (now === text ? undefined : now))
  }

  #read(text: string | undefined, owed: readonly QueueEdit[]): readonly SendQueueEntry[] {
    const stored = text === undefined ? [] : parseJson(text)
    if (!Array.isArray(stored)) throw new UnreadableQueue('Invalid outbox data')
    this.#known = readRows(stored, (value) => readQueuedMessage(value, this.clock.now()))
    this.isWhole = true
    return this.#complete(owed)
  }

  /** The list of the database with all that isn't in there yet. */
  #complete = (owed: readonly QueueEdit[]) =>
    owed.reduce((all, edit) => edit(all), joined(this.#known, this.#apart()))
}

/** Drops what an account has left unsent. */
export const wipeSendQueue = (storage: OutboxStorage, account: string) =>
  storage.removeAll((key) => [imSendQueueKey, unreadableKey, apartKey].some((of) => key === of(account)))
