/*
 * Takes from a stored message the words its author may edit, and later puts the edited words back.
 * The second step works from the stored text again, so it needs the same text and hasAudio as the
 * first.
 */
import { restoreMailCredentialMarkers, stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import { extractLocations, locationBlockText } from '#shared/text/locationBlocks.ts'
import { isBlank, joinParagraphs } from '#shared/text/whitespace.ts'
import { parsePrivateImMessage } from '#shared/transcript/envelopes/privateChat.ts'
import { parseForwardedImMessage } from '#shared/transcript/forwards/forwards.ts'
import { parseQueuedBatch } from '#shared/transcript/queuedBatch.ts'
import { unwrapQuotes } from '#shared/transcript/quotes.ts'
import { cutAtTranscriptionNote, stripTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { rewriteUserText, userTextOf } from '#shared/transcript/userText.ts'

/** What the user can write anew; nothing when that is no words of their own. */
export function editableText(text: string, hasAudio: boolean, id = ''): string | undefined {
  const { body } = unwrapQuotes(text)
  // A forward with a note stays editable, since the note is the user's own.
  const isOthers = parseForwardedImMessage(body)?.note === ''
  if (isOthers || parseQueuedBatch(body) || parsePrivateImMessage(text, id)) return undefined
  const typed = userTextOf(hasAudio ? cutAtTranscriptionNote(text) : stripTranscriptionNote(text))
  return stripMailCredentialMarkers(extractLocations(typed).body).trim()
}

/** The message with other words in it: quotes, places, attachments, dictated words and hidden passwords stay. */
export function resentText(text: string, edited: string, hasAudio: boolean): string {
  // What follows the cut is kept word for word. If nothing does, the note is stripped as for a
  // message without sound.
  const spoken = hasAudio ? text.slice(cutAtTranscriptionNote(text).length).trimStart() : ''
  const typed = spoken ? cutAtTranscriptionNote(text) : stripTranscriptionNote(text)
  const places = extractLocations(userTextOf(typed)).locations.map(locationBlockText)
  // Places were taken out for editing, so they now follow the words, wherever they stood before.
  const words = joinParagraphs([restoreMailCredentialMarkers(edited, typed), ...places])
  const rewritten = rewriteUserText(typed, words).trim()
  return [rewritten, spoken].filter((part) => !isBlank(part)).join('\n\n')
}
