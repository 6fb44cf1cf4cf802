/*
 * Plays the relay and the phone's store in memory for tests of threads. A test changes the
 * conversation through its methods, and ask answers from the rows as they are at that moment, in
 * pages before or after a place. Places are counted up and not reused, also when rows are hidden.
 */
import type { ImMessage } from '#shared/im/messages.ts'
import type { ImThreadCache } from './ImThreadCache.ts'
import { endOf } from './ImThreadCache.ts'
import type { Stretch } from './stretch.ts'

/** A conversation as the relay has it, which answers what phones ask. */
export class TestConversation {
  rows: ImMessage[] = []
  readonly asked: string[] = []
  readonly damaged = new Set<number>()
  /** Held back answers, refusals: whatever a network does. */
  network: () => Promise<{ status?: number } | undefined> = async () => undefined
  #last = 0

  /** How far it goes, whatever was deleted. */
  get latest() {
    return this.#last
  }

  post(fields: Partial<ImMessage> = {}) {
    const seq = ++this.#last
    // The fields come last and override the defaults; without them the first message has place 1,
    // id m1 and body 1.
    const row = { seq, id: `m${seq}`, sender: 'lin', type: 'text', body: `${seq}`, at: seq, ...fields }
    this.rows.push(row)
    return row
  }

  postMany(count: number, fields: Partial<ImMessage> = {}) {
    for (let left = count; left > 0; left--) this.post(fields)
  }

  revoke(seq: number) {
    // Matches both revoke and revoked, so a second withdrawal changes nothing and posts no further
    // notice.
    const row = this.rows.find((row) => row.seq === seq && !row.type.startsWith('revoke'))
    if (!row) return
    Object.assign(row, { type: 'revoked', body: '' })
    this.post({ type: 'revoke', body: `${seq}`, sender: row.sender })
  }

  hide(seq: number) {
    // Leaves a gap: after three posts, hiding 3 keeps latest at 3 though the last row is 2.
    this.rows = this.rows.filter((row) => row.seq !== seq)
  }

  /** What somebody who has seen everything sees. */
  get shown() {
    return this.rows.filter(({ type }) => type !== 'revoke')
  }

  ask = async (_: string, path: string) => {
    this.asked.push(path)
    const { before, limit, since } = Object.fromEntries(new URL(path, 'https://x').searchParams)
    const rows =
      before === undefined
        ? this.rows.filter(({ seq }) => seq > Number(since)).slice(0, Number(limit))
        : this.rows.filter(({ seq }) => seq < Number(before)).slice(-Number(limit))
    // Copied before the wait for the network, as is latest: an answer held back still tells what
    // was true when it was asked, even if revoke changes the row meanwhile. Damaged rows become
    // null but still take up room in the page.
    const messages = structuredClone(rows).map((row) => (this.damaged.has(row.seq) ? null : row))
    const { latest } = this
    const failure = await this.network()
    return failure ? { error: 'no', ...failure } : { ok: { messages, latest }, error: undefined }
  }
}

/**
 * Copies on writing and on reading, so a thread never shares objects with the store. Only what
 * endOf returns is kept, under the user and the conversation together.
 */
export function memoryThreads(): ImThreadCache & { stored: Map<string, Stretch> } {
  const stored = new Map<string, Stretch>()
  return {
    stored,
    read: async (me, conv) => structuredClone(stored.get(`${me} ${conv}`)),
    async write(me, conv, end) {
      stored.set(`${me} ${conv}`, structuredClone(endOf(end)))
    },
    async clear() {
      stored.clear()
    },
  }
}
