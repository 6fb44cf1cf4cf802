import { isBlank } from '../text/whitespace.ts'
import { isBackgroundNoticeText, isBackgroundTaskNotice, isHiddenTextPart } from './envelopes/machineText.ts'
import { partsOf, partText, type TranscriptMessage, type TranscriptPart } from './messages.ts'
import { userStopReasonOf } from './runStops.ts'

/** Carried over from another transcript; such messages are neither counted nor shown. */
export const isCarriedMessage = (message: TranscriptMessage) => message.carried === true

/** What the user wrote, part by part. */
export function userVisibleTexts(message: TranscriptMessage): string[] {
  if (message.role !== 'user' || typeof message.content === 'string') return []
  return partsOf(message)
    .filter((part) => part.type === 'text' && typeof part.text === 'string' && !isHiddenTextPart(part))
    .map(partText)
    .filter((text) => !isBackgroundNoticeText(text))
}

/** Whether a user's turn holds notices from the background and nothing else to see. */
export function isBackgroundOnlyUserMessage(message: TranscriptMessage): boolean {
  const isUnseen = (part: TranscriptPart) =>
    part.type === 'text'
      ? isHiddenTextPart(part) || isBlank(partText(part))
      : part.type === 'image' && part.hidden
  const seen = partsOf(message).filter((part) => !isUnseen(part))
  return (
    message.role === 'user' &&
    seen.length > 0 &&
    seen.every((part) => part.type === 'text' && isBackgroundNoticeText(partText(part)))
  )
}

/** Whether the computer wrote the whole turn to tell of finished tasks. */
export function isBackgroundTaskTurn(message: TranscriptMessage): boolean {
  const parts = typeof message.content === 'string' ? [] : partsOf(message)
  return (
    message.role === 'user' &&
    parts.length > 0 &&
    parts.every((part) =>
      part.type === 'text'
        ? isHiddenTextPart(part) || isBackgroundTaskNotice(partText(part))
        : part.type === 'image' && part.hidden === true,
    )
  )
}

/** A turn without a word of the user; whoever looks for the last real turn passes it over. */
export function isSyntheticUserTurn(message: TranscriptMessage): boolean {
  const { role, runStop, runOutcome, deliveryUnread, unattended, callDigest, callDelivery, phoneTaskResult } =
    message
  const parts = partsOf(message)
  const isMarked =
    runStop ||
    runOutcome?.error ||
    runOutcome?.aborted ||
    deliveryUnread ||
    unattended ||
    callDigest ||
    callDelivery ||
    phoneTaskResult
  return (
    role === 'user' &&
    !isMarked &&
    parts.length > 0 &&
    parts.every(isHiddenTextPart) &&
    !userStopReasonOf(message)
  )
}
