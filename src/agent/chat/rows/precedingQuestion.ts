import type { Translate } from '#shared/text/translate.ts'
import { attachmentKindLabel } from '#shared/transcript/attachments/chatFile.ts'
import { readableMessageWithFiles } from '#shared/transcript/readableText.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { turnWords } from '#shared/transcript/turnWords.ts'
import { userVisibleTexts } from '#shared/transcript/userTurns.ts'

/** What the user asked before the message, for a picture of question and answer. */
export function precedingQuestion(messages: readonly SessionMessage[], messageId: string, tr: Translate) {
  const at = messages.findIndex(({ id }) => id === messageId)
  for (const message of messages.slice(0, Math.max(0, at)).reverse()) {
    const question = questionText(message, tr)
    if (question) return question
  }
  return undefined
}

const questionText = (message: SessionMessage, tr: Translate) =>
  userVisibleTexts(message)
    .map((text) => {
      const { about, text: words } = turnWords(text, message.id, (text, id) =>
        readableMessageWithFiles(text, (kind) => tr(attachmentKindLabel(kind)), id),
      )
      return about ? `${tr(about)} · ${words}` : words
    })
    .join(' ')
    .trim()
