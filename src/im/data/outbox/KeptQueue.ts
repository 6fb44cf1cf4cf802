import type { Clock } from '#platform/clock.ts'
import { parseJson } from '#shared/json.ts'
import type { OutboxStorage } from '#shared/outboxStorage.ts'
import { readQueuedMessage, type SendQueueEntry } from './queuedMessages.ts'

const imSendQueuePrefix = 'tovra.im.sendq.'
export const imSendQueueKey = (account: string) => imSendQueuePrefix + account
const unreadableKey = (account: string) => `${imSendQueueKey(account)}|unreadable`

export type QueueEdit = (entries: readonly SendQueueEntry[]) => readonly SendQueueEntry[]

class UnreadableQueue extends Error {}

/** The unsent messages of an account as they lie on the phone, where all windows of the app change them. */
export class KeptQueue {
  /** What has happened and couldn't be stored: it holds for all that is read since, and is stored as soon as that works. */
  #owed: readonly QueueEdit[] = []

  constructor(
    private readonly asyncStorage: Pick<OutboxStorage, 'change' | 'get' | 'set'>,
    private readonly account: string,
    private readonly clock: Clock,
  ) {}

  read = async () => this.#read(await this.asyncStorage.get(imSendQueueKey(this.account)), this.#owed)

  /** The answer is what is stored now. Fails when the phone can't store it. */
  async change(edit: QueueEdit): Promise<readonly SendQueueEntry[]> {
    try {
      return await this.#change(edit)
    } catch (error) {
      if (!(error instanceof UnreadableQueue)) throw error
      await this.#layAside()
      return this.#change(edit)
    }
  }

  /** The same for what has happened already, whether the phone can store it now or not. */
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
    return (text) => stored.some((one) => one?.includes(text))
  }

  async #change(edit: QueueEdit) {
    const owed = this.#owed
    let entries: readonly SendQueueEntry[] = []
    await this.asyncStorage.change(imSendQueueKey(this.account), (text) => {
      entries = edit(this.#read(text, owed))
      return entries.length ? JSON.stringify(entries) : undefined
    })
    this.#owed = this.#owed.filter((one) => !owed.includes(one))
    return entries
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
    const entries = stored.flatMap((value) => readQueuedMessage(value, this.clock.now()) ?? [])
    return owed.reduce((all: readonly SendQueueEntry[], edit) => edit(all), entries)
  }
}

/** Drops what an account has left unsent. */
export const wipeSendQueue = (storage: OutboxStorage, account: string) =>
  storage.removeAll((key) => key === imSendQueueKey(account) || key === unreadableKey(account))
