import type { Clock } from '#platform/clock.ts'
import { parseJson } from '#shared/json.ts'
import type { OutboxStorage } from '#shared/outboxStorage.ts'
import { readQueuedMessage, type SendQueueEntry } from './queuedMessages.ts'

const imSendQueuePrefix = 'tovra.im.sendq.'
export const imSendQueueKey = (account: string) => imSendQueuePrefix + account

export type QueueEdit = (entries: readonly SendQueueEntry[]) => readonly SendQueueEntry[]

/** The unsent messages of an account as they lie on the phone, where all windows of the app change them. */
export class KeptQueue {
  constructor(
    private readonly storage: Pick<OutboxStorage, 'change' | 'get'>,
    private readonly account: string,
    private readonly clock: Clock,
  ) {}

  read = async () => this.#parse(await this.storage.get(imSendQueueKey(this.account)))

  /** Fails when the phone can't store them. */
  change = (edit: QueueEdit) =>
    this.storage.change(imSendQueueKey(this.account), (text) => {
      const entries = edit(this.#parse(text))
      return entries.length ? JSON.stringify(entries) : undefined
    })

  #parse(text: string | undefined): readonly SendQueueEntry[] {
    const stored = text === undefined ? [] : parseJson(text)
    if (!Array.isArray(stored)) throw new Error('Invalid outbox data')
    return stored.flatMap((value) => readQueuedMessage(value, this.clock.now()) ?? [])
  }
}

/** Drops what everybody has left unsent. */
export const wipeSendQueues = (storage: OutboxStorage) =>
  storage.removeAll((key) => key.startsWith(imSendQueuePrefix))
