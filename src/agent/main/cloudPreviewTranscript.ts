/*
 * Reduces a transcript to its newest lines of plain text. It walks from the end, skips tool
 * messages and those marked as not part of the visible conversation, and turns each remaining
 * message into zero or more texts without widgets and media lines. The walk ends once enough lines
 * are gathered, so the older part of a long transcript isn't processed.
 */
import { tr } from '#i18n/locale.ts'
import { placesByName } from '#shared/text/locationBlocks.ts'
import { stripMediaLines } from '#shared/transcript/attachments/mediaLines.ts'
import { callMarkerKind } from '#shared/transcript/callMarkers.ts'
import { emptyOutputFinalText, emptyOutputKind, isEmptyOutputRetry } from '#shared/transcript/emptyOutput.ts'
import { machineTurnOf } from '#shared/transcript/envelopes/machineTurn.ts'
import { readableMessageText } from '#shared/transcript/readableText.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { userVisibleTexts } from '#shared/transcript/userTurns.ts'
import { splitWidgetSegments } from '#shared/transcript/widgets.ts'
import { isSeenText } from '../render/message/replyContent.ts'

const cloudPreviewMaxLines = 60

export interface PreviewLine {
  key: string
  role: 'user' | 'assistant'
  text: string
}

/** The last words of a conversation, without anything that would need its computer. */
export function cloudPreviewTranscript(messages: readonly SessionMessage[]): PreviewLine[] {
  const lines: PreviewLine[] = []
  for (let at = messages.length - 1; at >= 0 && lines.length < cloudPreviewMaxLines; at--) {
    const message = messages[at]!
    const { id, role } = message
    if (role === 'tool' || isUnseen(message)) continue
    // Adding at the front restores the order of time while several texts of one message keep
    // theirs; the index keeps their keys apart.
    lines.unshift(...textsOf(message).map((text, index) => ({ key: `${id} ${index}`, role, text })))
  }
  // The limit is checked only between messages. With 59 lines gathered, a message of three texts
  // makes 62, and the two oldest are cut here.
  return lines.slice(-cloudPreviewMaxLines)
}

/** It was meant for the assistant alone, or belongs to something else than the conversation. */
const isUnseen = (message: SessionMessage) =>
  message.carried ||
  message.wireOnly ||
  message.hidden ||
  message.unattended ||
  message.groupTaskEnded ||
  message.compaction !== undefined ||
  message.runStop !== undefined ||
  message.phoneTaskResult !== undefined

function textsOf(message: SessionMessage): string[] {
  const { id, role, content } = message
  const reason = isEmptyOutputRetry(message) && emptyOutputKind(message)
  if (reason) return [tr(emptyOutputFinalText(reason))]
  const texts =
    role === 'user'
      ? userVisibleTexts(message)
      : content.flatMap((part) => (part.type === 'text' && isSeenText(part) ? [part.text] : []))
  // Only the first text is tested for markers below, but a match drops the whole message. The
  // default covers a message without texts.
  const [first = ''] = texts
  if (callMarkerKind(first) || /^\s*(?:\[system reminder|♻️)/.test(first)) return []
  if (role === 'user' && (id.startsWith('group:') || machineTurnOf(first, id))) return []
  return texts.map((text) => plainText(text, message)).filter((text) => text !== '')
}

function plainText(text: string, { id, role }: SessionMessage) {
  const { text: body, quote } = readableMessageText(role === 'assistant' ? withoutWidgets(text) : text, id)
  // A message with nothing but a quote shows the quote. Trimming comes last, so that `textsOf` can
  // filter out what has become empty.
  return stripMediaLines(placesByName(body || (quote?.text ?? ''))).text.trim()
}

const withoutWidgets = (text: string) =>
  splitWidgetSegments(text)
    .map((segment) => (segment.kind === 'md' ? segment.text : ''))
    .join('')
