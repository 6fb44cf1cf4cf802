/*
 * Reads the items of a forwarded record as messages and holds their media to the expiry of the
 * record around them.
 */
import type { ChatRecordBody } from '#shared/im/messageBodies.ts'
import { type ImMessage, readMessage } from '#shared/im/messages.ts'
import { isRecord } from '#shared/records.ts'

type Expiry = Pick<ImMessage, 'mediaExpired' | 'mediaExpiresAt'>

/** The messages in a forwarded record. What they carry goes no later than the record itself. */
export function recordItems({ items }: ChatRecordBody, outer: Expiry): ImMessage[] {
  // Id and seq come from the place in the record before broken items drop out: the item at index 2
  // has id "2" and seq 3, even if the first two are unreadable.
  return items.flatMap((item, at) => {
    const message = isRecord(item) && readMessage({ ...item, seq: at + 1, id: `${at}` })
    if (!message) return []
    // A missing time counts as infinite: 50 inside a record of 20 gives 20, and with no time on
    // either side the field isn't set.
    const mediaExpiresAt = Math.min(
      message.mediaExpiresAt ?? Number.POSITIVE_INFINITY,
      outer.mediaExpiresAt ?? Number.POSITIVE_INFINITY,
    )
    return {
      ...message,
      ...(Number.isFinite(mediaExpiresAt) && { mediaExpiresAt }),
      ...((outer.mediaExpired || message.mediaExpired) && { mediaExpired: true }),
    }
  })
}
