/*
 * Walks back from a message to the nearest earlier one that has user-visible text, and returns
 * that text trimmed. Messages that yield nothing, such as a lone picture, are passed over.
 */
import type { Translate } from '#shared/text/translate.ts'
import { attachmentKindLabel } from '#shared/transcript/attachments/chatFile.ts'
import { readableMessageWithFiles } from '#shared/transcript/readableText.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { toldTurn, turnWords } from '#shared/transcript/turnWords.ts'
import { userVisibleTexts } from '#shared/transcript/userTurns.ts'

/** What the user asked before the message, for a picture of question and answer. */
export function precedingQuestion(messages: readonly SessionMessage[], messageId: string, tr: Translate) {
  const at = messages.findIndex(({ id }) => id === messageId)
  // An unknown id gives -1, which the clamp turns into an empty search; a bare `slice(0, -1)`
  // would look through nearly the whole chat. `slice` also copies, so `reverse` leaves the
  // caller's list alone.
  for (const message of messages.slice(0, Math.max(0, at)).reverse()) {
    const question = questionText(message, tr)
    if (question) return question
  }
  return undefined
}

function questionText(message: SessionMessage, tr: Translate) {
  const read = (text: string, id: string) =>
    readableMessageWithFiles(text, (kind) => tr(attachmentKindLabel(kind)), id)
  return userVisibleTexts(message)
    .map((text) => toldTurn(turnWords(text, message.id, read), tr))
    .join(' ')
    .trim()
}
