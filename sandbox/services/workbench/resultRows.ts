/*
 * Shapes results for answers: as flat rows without comments, as tags of id and newest revision,
 * and as digests over those tags, which change when a row is edited, added, removed or moved.
 */
import { createHash } from 'node:crypto'
import type { GroupChat, Result } from './records.ts'

const blockLength = 20

export function resultRow(
  chat: GroupChat,
  { comments: _, versions, ...result }: Result,
  version = versions[0]!,
) {
  return { ...result, conv: chat.id, ...version }
}

export const tagOf = ({ id, versions }: Result) => `${id}:${versions[0]!.revision}`

/** Lets a phone see which of the first rows are still those that it has. */
export function prefixOf(all: readonly Result[], length: number) {
  const rows = all.slice(0, length)
  const blocks = []
  for (let from = 0; from < rows.length; from += blockLength) {
    const block = rows.slice(from, from + blockLength)
    // With 45 rows the blocks hold 20, 20 and 5, and end at "20", "40" and "45".
    blocks.push({ length: block.length, digest: digestOf(block), end: String(from + block.length) })
  }
  return { digest: digestOf(rows), hasMore: all.length > rows.length, blocks }
}

const digestOf = (rows: readonly Result[]) =>
  createHash('sha256').update(rows.map(tagOf).join(',')).digest('hex')
