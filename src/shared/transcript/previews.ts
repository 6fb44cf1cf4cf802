/*
 * Reduces a message to the short text that a list shows. A private chat envelope is tried first if
 * a session is given; otherwise quotes come off, then a queued batch is split, and previewOne
 * handles each single text. Items of a batch may carry quotes of their own, so they are unwrapped
 * once more. A summary of the attachments appears where there are no words to show.
 */
import { isBlank, joinParagraphs } from '../text/whitespace.ts'
import { attachmentsSummary, splitAttachmentBlocks } from './attachments/attachments.ts'
import { type PrivateMessage, parsePrivateImMessage } from './envelopes/privateChat.ts'
import { forwardAttachments, isAttachmentOnlyForward, parseForwardedImMessage } from './forwards/forwards.ts'
import { parseQueuedBatch } from './queuedBatch.ts'
import { unwrapQuotes } from './quotes.ts'
import { imRecordItemText } from './readableText.ts'
import { wordsForPeople } from './wordsForPeople.ts'

const joinShort = (texts: readonly string[]) => joinParagraphs(texts, ' · ')

/** What a list shows of a message. */
export function transcriptPreviewText(text: string, sessionId?: string): string {
  const message = sessionId ? parsePrivateImMessage(text, sessionId) : undefined
  if (message) {
    return privateImPreviewText(message) || attachmentsSummary([...message.files, ...message.videos])
  }
  return previewQuoting(text, (body) => {
    const batch = parseQueuedBatch(body)
    return batch ? joinShort(batch.items.map((item) => previewQuoting(item, previewOne))) : previewOne(body)
  })
}

/** A quote stands in for a message that says nothing else. */
function previewQuoting(text: string, preview: (body: string) => string): string {
  const { quotes, body } = unwrapQuotes(text)
  // Quotes are listed from the outside in, so going from the right tries the innermost first: for
  // quotes A, B and a blank body the preview is B, and A only if B is blank too.
  return quotes.reduceRight((shown, quote) => (isBlank(shown) ? quote.text : shown), preview(body))
}

function previewOne(written: string): string {
  const text = wordsForPeople(written)
  const forward = parseForwardedImMessage(text)
  if (forward) {
    // A body that merely names the file is dropped, so that the summary of the attachment takes
    // its place.
    const body = isAttachmentOnlyForward(forward) ? '' : forward.body
    return forward.note || forward.record?.title || body || attachmentsSummary(forwardAttachments(forward))
  }
  const { body, files, videos } = splitAttachmentBlocks(text)
  const refs = [...files, ...videos]
  return refs.length && isBlank(body) ? attachmentsSummary(refs) : body
}

const privateImPreviewText = ({ items, notes }: PrivateMessage): string =>
  joinShort([
    ...items.map((item) => item.record?.title ?? imRecordItemText(item)),
    ...notes.map(({ text }) => text),
  ])
