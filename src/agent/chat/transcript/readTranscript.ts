/*
 * Reads an archive reply of unknown shape into items and a total, filling in what an entry lacks,
 * and hands on the transcript reader of the mirror.
 */
import { countOf, givenCount, isRecord, textOf } from '#shared/records.ts'
import { readPart } from '#shared/transcript/readMessage.ts'
import type { ArchiveItem } from '../model.ts'

export { readTranscript } from '#agent/mirror/readTranscript.ts'

/** A page of the archive; entries without a place follow the first one's. */
export function readArchive(
  reply: unknown,
  offset: number,
): { items: ArchiveItem[]; total: number } | undefined {
  // Undefined means that there was no usable reply, while a record without a list of items is an
  // empty page.
  if (!isRecord(reply)) return undefined
  // Entries that aren't records go before places are counted: at offset 40, a good entry without
  // an index that follows a bad one gets 40, not 41.
  const items = (Array.isArray(reply.items) ? reply.items : []).filter(isRecord).map((item, place) => ({
    ...(typeof item.id === 'string' && { id: item.id }),
    index: givenCount(item.index) ?? offset + place,
    ts: typeof item.ts === 'number' ? item.ts : 0,
    role: textOf(item.role),
    text: textOf(item.text),
    ...(Array.isArray(item.content) && { content: item.content.map(readPart) }),
    ...(typeof item.kind === 'string' && { kind: item.kind }),
  }))
  return { items, total: countOf(reply.total) }
}
