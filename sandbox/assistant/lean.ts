import type { SessionMessage, SessionMessagePart, ToolResult } from './messages.ts'

/** Bodies up to this size travel with their message; larger ones wait until somebody opens them. */
const lightBytes = 1024
const shownCharacters = 400

/** Tools whose results are cards of their own, drawn from their details. */
const cardTools = new Set([
  'show_image',
  'generate_image',
  'show_widget',
  'generate_video',
  'miniapp_status',
  'message_colleague',
])

const bytesOf = (text: string) => Buffer.byteLength(text)
const shortened = (text: string) =>
  text.length > shownCharacters ? `${text.slice(0, shownCharacters)}…` : text

/** A message as a phone gets it that asks for bodies one by one. */
export const leanMessage = (message: SessionMessage): SessionMessage => ({
  ...message,
  content: message.content.map(leanPart),
})

function leanPart(part: SessionMessagePart): SessionMessagePart {
  if (part.type === 'reasoning') {
    const bytes = bytesOf(part.text)
    return bytes > lightBytes ? { ...part, text: '', lean: { bytes } } : part
  }
  if (part.type !== 'tool_result' || cardTools.has(part.toolName ?? '')) return part
  if (part.details?.kind === 'diff') {
    const { oldText = '', newText = '', ...summary } = part.details
    const diffBytes = bytesOf(oldText + newText)
    if (diffBytes <= lightBytes) return part
    return { ...part, details: summary, lean: { bytes: bytesOf(part.content) + diffBytes, diffBytes } }
  }
  const bytes = bytesOf(part.content)
  return bytes > lightBytes ? { ...part, content: shortened(part.content), lean: { bytes } } : part
}

/** A result in the stream of a turn: there is no way to ask for the rest before the turn ends. */
export const leanResult = (result: ToolResult): ToolResult =>
  result.details || bytesOf(result.content) <= lightBytes
    ? result
    : { ...result, content: shortened(result.content) }
