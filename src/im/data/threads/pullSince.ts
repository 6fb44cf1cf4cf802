import type { ImMessage } from '#shared/im/messages.ts'
import { inOrder, type Stretch } from './stretch.ts'

export const pageSize = 200
const mostPages = 10

/** What became of an attempt to reach the end of a conversation. */
export interface CatchUpResult {
  /** How far everything is known now. */
  cursor: number
  /** Where the conversation ends, as far as the relay has told. */
  latest: number
  complete: boolean
  failed: boolean
}

/** What the relay answers when it is asked for messages. */
export interface PulledPage {
  /** Those that can be read, in any order. */
  messages: readonly ImMessage[]
  /** How many there were. */
  count: number
  latest: number
}

interface Pull {
  fetchPage: (cursor: number, limit: number) => Promise<PulledPage | undefined>
  apply: (page: Stretch) => void
  /** How much one attempt reads. */
  pages?: number
  size?: number
}

/** Reads a conversation from one place to its end, or as far as one attempt goes. */
export async function pullSince(
  start: number,
  { fetchPage, apply, pages = mostPages, size = pageSize }: Pull,
): Promise<CatchUpResult> {
  let [cursor, latest] = [start, 0]
  for (let read = 0; read < pages; read++) {
    const page = await fetchPage(cursor, size).catch(() => undefined)
    if (!page) return { cursor, latest, complete: false, failed: true }
    latest = Math.max(latest, page.latest)
    if (page.count === 0) return { cursor, latest, complete: true, failed: false }
    const rows = inOrder(page.messages.filter(({ seq }) => seq > cursor))
    const last = rows.at(-1)
    if (!last) return { cursor, latest, complete: false, failed: true }
    apply({ from: cursor + 1, through: last.seq, rows })
    cursor = last.seq
    if (latest <= cursor) return { cursor, latest, complete: true, failed: false }
  }
  return { cursor, latest, complete: false, failed: false }
}
