/*
 * Boils messages down to one short line of plain text for a preview. The search goes from the
 * newest message back: the texts of each are gathered, joined, freed of Markdown marks and
 * clipped, and the first line that isn't empty wins. Messages of the user are read as turns, with
 * private chats told apart, while the others give their text parts. An answer known only by its
 * text takes the same path as such a part.
 */
import { tr } from '#i18n/locale.ts'
import { clipCodePoints } from '#shared/text/codePoints.ts'
import { placesByName } from '#shared/text/locationBlocks.ts'
import { withoutMarks } from '#shared/text/ordinarySigns.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { attachmentKindLabel } from '#shared/transcript/attachments/chatFile.ts'
import { isSuppressedTextPart } from '#shared/transcript/envelopes/machineText.ts'
import { parsePrivateImMessage } from '#shared/transcript/envelopes/privateChat.ts'
import { readableMessageWithFiles, readablePrivateImWithFiles } from '#shared/transcript/readableText.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { toldTurn, turnWords } from '#shared/transcript/turnWords.ts'
import { userVisibleTexts } from '#shared/transcript/userTurns.ts'
import { widgetsByTitle } from '#shared/transcript/widgets.ts'
import type { TranscriptWindow } from './transcriptWindow.ts'

/** One line of the newest message that says something. */
export function lastMessagePreview({ messages = [] }: Pick<TranscriptWindow, 'messages'>, max = 120): string {
  // The copy is needed because reverse() would turn the caller's own array around.
  for (const message of [...messages].reverse()) {
    // A message of nothing but tool calls gives an empty line here, so an older one gets its turn.
    const line = clipCodePoints(plainLine(textsOf(message).join('\n')), max)
    if (line) return line
  }
  return ''
}

/** One line of an answer that is known by its text alone. */
export const answerPreview = (text: string, max = 120) => clipCodePoints(plainLine(readable(text)), max)

const readable = (answer: string) => placesByName(widgetsByTitle(answer))

const textsOf = (message: SessionMessage): string[] =>
  message.role === 'user'
    ? userVisibleTexts(message).map((text) => toldTurn(turnWords(text, message.id, readTurn), tr))
    : message.content.flatMap((part) =>
        part.type === 'text' && !isSuppressedTextPart(part) ? [readable(part.text)] : [],
      )

/** A message that came from a private chat shows what was written there. */
function readTurn(text: string, messageId: string) {
  const message = parsePrivateImMessage(text, messageId)
  return message ? readablePrivateImWithFiles(message) : readableMessageWithFiles(text, attachmentKindLabel)
}

/**
 * Headings and list dashes are found by the start of a line, so they must go before oneLine joins
 * the lines. "## **Bold**" becomes "## Bold" and then "Bold".
 */
const plainLine = (text: string) =>
  oneLine(
    withoutMarks(text, (written) =>
      written
        .replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
        .replace(/\*\*|__|`/g, '')
        .replace(/^[ \t]*(?:#{1,6}|-)[ \t]+/gm, ''),
    ),
  )
