import { isBlank } from '#shared/text/whitespace.ts'
import { isSuppressedTextPart } from '#shared/transcript/envelopes/machineText.ts'
import type { ImagePart, SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'

export const isSeenText = (part: SessionMessagePart) =>
  part.type === 'text' && !isSuppressedTextPart(part) && !isBlank(part.text)

export const isSeenImage = (part: SessionMessagePart | undefined): part is ImagePart =>
  part?.type === 'image' && !part.hidden

/** All words of a reply, without what is meant for programs. */
export const replyText = ({ content }: SessionMessage) =>
  content
    .flatMap((part) => (part.type === 'text' && isSeenText(part) ? [part.text] : []))
    .join('\n\n')
    .trim()

/** All its pictures, also those that its tools have shown. */
export const replyImages = ({ content }: SessionMessage) =>
  content.flatMap((part) =>
    part.type === 'tool_result' ? (part.images ?? []) : isSeenImage(part) ? [part] : [],
  )
