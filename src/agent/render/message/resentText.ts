import { restoreMailCredentialMarkers, stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { parseForwardedImMessage } from '#shared/transcript/forwards.ts'
import { parsePrivateImMessage } from '#shared/transcript/privateChat.ts'
import { parseQueuedBatch } from '#shared/transcript/queuedBatch.ts'
import { unwrapQuotes } from '#shared/transcript/quotes.ts'
import { cutAtTranscriptionNote, stripTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { rewriteUserText, userTextOf } from '#shared/transcript/userText.ts'

/** What the user can write anew; nothing for messages that others wrote a part of, or that came from a private chat. */
export function editableText(text: string, hasAudio: boolean, id = ''): string | undefined {
  const { body } = unwrapQuotes(text)
  if (parseQueuedBatch(body) || parseForwardedImMessage(body) || parsePrivateImMessage(text, id)) {
    return undefined
  }
  const typed = userTextOf(hasAudio ? cutAtTranscriptionNote(text) : stripTranscriptionNote(text))
  return stripMailCredentialMarkers(typed)
}

/** The message with other words in it: quotes, attachments, dictated words and hidden passwords stay. */
export function resentText(text: string, edited: string, hasAudio: boolean): string {
  const spoken = hasAudio ? text.slice(cutAtTranscriptionNote(text).length).trimStart() : ''
  const typed = spoken ? cutAtTranscriptionNote(text) : stripTranscriptionNote(text)
  const rewritten = rewriteUserText(typed, restoreMailCredentialMarkers(edited, typed)).trim()
  return [rewritten, spoken].filter((part) => !isBlank(part)).join('\n\n')
}
