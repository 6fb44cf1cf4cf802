/*
 * Pages backwards through older media. An answer counts only after its shape is checked, and its
 * cursor then becomes the bound of the next request, so the walk can only go down.
 */
import { isRecord } from '../records.ts'

const mostRequests = 8

interface MediaPage {
  messages: readonly unknown[]
  hasMore: boolean
  nextBefore?: number
}

function readPage(value: unknown, before: number): MediaPage {
  const { messages, hasMore, nextBefore } = isRecord(value) ? value : {}
  if (!Array.isArray(messages) || typeof hasMore !== 'boolean') throw new Error('Invalid media page')
  if (!hasMore) return { messages, hasMore }
  // The cursor must be a positive safe integer below the one just asked for: after 500, 499 passes
  // and 500 throws, so the loop can't fetch the same page again.
  if (!Number.isSafeInteger(nextBefore) || Number(nextBefore) <= 0 || Number(nextBefore) >= before) {
    throw new Error('Invalid media cursor')
  }
  return { messages, hasMore, nextBefore: Number(nextBefore) }
}

/** A page of older media. Empty ones, whose messages the relay has filtered away, are skipped for a while. */
export async function loadMediaPage(
  before: number,
  fetchPage: (before: number) => Promise<unknown>,
  signal?: AbortSignal,
): Promise<MediaPage> {
  for (let request = 1, from = before; ; request++) {
    signal?.throwIfAborted()
    const page = readPage(await fetchPage(from), from)
    signal?.throwIfAborted()
    // The eighth empty page is returned too, with its `nextBefore`, so the caller can go on from
    // there.
    if (page.messages.length || page.nextBefore === undefined || request === mostRequests) return page
    from = page.nextBefore
  }
}
