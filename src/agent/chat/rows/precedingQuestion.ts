import { isBlank, joinParagraphs } from '#shared/text/whitespace.ts'
import type { KindLabel } from '#shared/transcript/attachments/chatFile.ts'
import { parsePrivateImMessage } from '#shared/transcript/envelopes/privateChat.ts'
import { parseQueuedBatch } from '#shared/transcript/queuedBatch.ts'
import { parseQuotedText } from '#shared/transcript/quotes.ts'
import { readableMessageWithFiles } from '#shared/transcript/readableText.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { cutAtTranscriptionNote, stripTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { userVisibleTexts } from '#shared/transcript/userTurns.ts'

/** What the user asked before the message, for a picture of question and answer. */
export function precedingQuestion(
  messages: readonly SessionMessage[],
  messageId: string,
  kindLabel: KindLabel,
) {
  const at = messages.findIndex(({ id }) => id === messageId)
  for (const message of messages.slice(0, Math.max(0, at)).reverse()) {
    const text = questionText(message, kindLabel)
    if (text) return { text, id: message.id }
  }
  return undefined
}

const questionText = (message: SessionMessage, kindLabel: KindLabel) =>
  userVisibleTexts(message)
    .map((text) => questionIn(text, message.id, kindLabel))
    .join(' ')
    .trim()

function questionIn(text: string, messageId: string, kindLabel: KindLabel) {
  if (parsePrivateImMessage(text, messageId)) return text
  const { quote, body } = parseQuotedText(text)
  const batch = parseQueuedBatch(body)
  if (!batch) return orQuote(cutAtTranscriptionNote(body), quote)
  return joinParagraphs(
    batch.items.map((item) => {
      const { quote, body } = parseQuotedText(item)
      return orQuote(readableMessageWithFiles(stripTranscriptionNote(body), kindLabel), quote)
    }),
  )
}

const orQuote = (text: string, quote: { text: string } | undefined) =>
  isBlank(text) ? (quote?.text ?? '') : text
