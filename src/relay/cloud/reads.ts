import type { CloudCommand, HostReply } from './wire.ts'

interface Waiter {
  id: string
  handle: (reply: HostReply) => void
  resolve: () => void
  reject: (reason: unknown) => void
}

interface SharedRead {
  operation: AbortController
  waiters: Set<Waiter>
}

const sorted = (_: string, value: unknown) =>
  value && typeof value === 'object' && !Array.isArray(value)
    ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
    : value

/** Equal for two commands of the same method and params, whatever the order of their keys. */
const readCoalescingKey = ({ method, params }: Pick<CloudCommand, 'method' | 'params'>) =>
  JSON.stringify([method, params], sorted)

/** Lets identical reads that run at the same time share one call, until something may have changed. */
export class CoalescedReads {
  readonly #reads = new Map<string, SharedRead>()

  constructor(private readonly lifetime: AbortSignal) {}

  /** From now on no read joins one that began earlier. */
  forget() {
    this.#reads.clear()
  }

  join(
    command: CloudCommand,
    handle: (reply: HostReply) => void,
    signal: AbortSignal | undefined,
    start: (shared: AbortSignal, handle: (reply: HostReply) => void) => Promise<void>,
  ): Promise<void> {
    this.lifetime.throwIfAborted()
    signal?.throwIfAborted()
    const key = readCoalescingKey(command)
    const existing = this.#reads.get(key)
    const read = existing ?? { operation: new AbortController(), waiters: new Set<Waiter>() }
    const waiting = this.#wait(key, read, command.id, handle, signal)
    if (!existing) {
      this.#reads.set(key, read)
      const drop = () => this.#drop(key, read)
      void start(read.operation.signal, (reply) => {
        drop()
        deliver(read, reply)
      }).catch((error: unknown) => {
        drop()
        for (const waiter of [...read.waiters]) waiter.reject(error)
      })
    }
    return waiting
  }

  #wait(
    key: string,
    read: SharedRead,
    id: string,
    handle: Waiter['handle'],
    signal: AbortSignal | undefined,
  ): Promise<void> {
    return new Promise<void>((resolve, reject) => {
      const leave = () => {
        read.waiters.delete(waiter)
        signal?.removeEventListener('abort', giveUp)
        this.lifetime.removeEventListener('abort', giveUp)
      }
      const giveUp = () => {
        leave()
        reject(signal?.aborted ? signal.reason : this.lifetime.reason)
        if (read.waiters.size) return
        this.#drop(key, read)
        read.operation.abort(signal?.aborted ? signal.reason : this.lifetime.reason)
      }
      const waiter: Waiter = {
        id,
        handle,
        resolve: () => {
          leave()
          resolve()
        },
        reject: (reason) => {
          leave()
          reject(reason)
        },
      }
      read.waiters.add(waiter)
      signal?.addEventListener('abort', giveUp)
      this.lifetime.addEventListener('abort', giveUp)
    })
  }

  #drop(key: string, read: SharedRead) {
    if (this.#reads.get(key) === read) this.#reads.delete(key)
  }
}

/** Each waiter gets the answer under its own command id, and a copy of its own when there are several. */
function deliver(read: SharedRead, reply: HostReply) {
  const waiters = [...read.waiters]
  for (const waiter of waiters) {
    const own = waiters.length > 1 ? structuredClone(reply) : reply
    waiter.handle({ ...own, id: waiter.id })
    if (reply.ok !== undefined || reply.done) waiter.resolve()
  }
}
