import { extractLocations, type MapLocation } from '#shared/text/locationBlocks.ts'
import {
  type Forward,
  forwardAttachments,
  parseForwardedImMessage,
} from '#shared/transcript/forwards/forwards.ts'
import { parseQueuedBatch } from '#shared/transcript/queuedBatch.ts'
import { type Quote, unwrapQuotes } from '#shared/transcript/quotes.ts'
import { readableMessageText } from '#shared/transcript/readableText.ts'

/** What a message of the user consists of; each piece has its own place on the screen. */
export interface UserPieces {
  quote?: Quote
  /** Somebody else's message, which it passes on. */
  forward?: Forward
  /** Messages that waited for the assistant together. */
  batch?: ReturnType<typeof parseQueuedBatch>
  locations: readonly MapLocation[]
  /** References to what goes along with it. */
  files: readonly string[]
  /** What the user typed. */
  words: string
}

export function readUserPieces(text: string): UserPieces {
  const { quotes, body } = unwrapQuotes(text)
  const quote = quotes[0]
  const batch = parseQueuedBatch(body)
  if (batch) return { quote, batch, locations: [], files: [], words: '' }
  const forward = parseForwardedImMessage(body)
  const typed = forward
    ? { text: forward.note, files: forwardAttachments(forward) }
    : readableMessageText(body)
  const { body: words, locations } = extractLocations(typed.text)
  return { quote, forward, locations, files: typed.files, words: words.trim() }
}
