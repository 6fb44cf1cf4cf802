/*
 * Keeps, for each thread, the seq of the user's newest sent message, which a receipt compares with
 * its own row. ownEndOf hands out one shared store per thread, and that store follows the thread
 * only while somebody listens to it.
 */
import { Store } from '#shared/Store.ts'
import type { Thread } from '../../data/threads/Thread.ts'
import { isOwnMessage } from './rowKind.ts'

/** The user's newest message that the relay has. It changes seldom, so that many rows can listen. */
class OwnEnd extends Store<{ seq: number }> {
  constructor(
    private readonly thread: Pick<Thread, 'snapshot' | 'subscribe'>,
    private readonly me: string,
  ) {
    super({ seq: 0 })
    this.#look()
  }

  /**
   * Looks before subscribing, because the thread may have moved on while nobody listened.
   */
  protected override whileHeard() {
    this.#look()
    return this.thread.subscribe(this.#look)
  }

  #look = () => {
    const isSent = ({ local, type }: { local?: string; type: string }) => !local && type !== 'revoke'
    const newest = this.thread.snapshot().rows.findLast((row) => isSent(row) && isOwnMessage(row, this.me))
    // 0 stands for a thread in which the user has no sent message yet.
    this.change({ seq: newest?.seq ?? 0 })
  }
}

/**
 * Held weakly, so that an entry here doesn't keep a closed thread in memory.
 */
const ends = new WeakMap<object, OwnEnd>()

export function ownEndOf(thread: Thread, me: string): OwnEnd {
  const end = ends.get(thread) ?? new OwnEnd(thread, me)
  ends.set(thread, end)
  return end
}
