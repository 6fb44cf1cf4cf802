/*
 * Decides whether a message gets a row of its own in the list and what it adds to a group of
 * operations. messageLayout branches on the role and, for assistant and tool messages, on whether
 * a tool is an inline card tool: those are drawn in place, the others are counted or shown inside
 * the group. A message can do both at once. User messages never join a group.
 */
import { parseTaskReport } from '../tasks/taskReports.ts'
import { isBlank } from '../text/whitespace.ts'
import { isHiddenTextPart, isSuppressedTextPart } from './envelopes/machineText.ts'
import { machineTurnOf } from './envelopes/machineTurn.ts'
import { partsOf, partText, type TranscriptMessage, type TranscriptPart } from './messages.ts'
import { mergeEmptyReasoning } from './reasoning.ts'
import { stopReasonOf } from './runStops.ts'
import { hasTranscriptionNote } from './transcriptionNotes.ts'

/** Tools whose calls are cards of their own and never fold into a group of operations. */
const inlineCardTools: ReadonlySet<string> = new Set([
  'show_image',
  'generate_image',
  'show_widget',
  'generate_video',
  'miniapp_status',
  'message_colleague',
  'outbound_call',
  'outbound_call_say',
  'outbound_call_answer',
  'outbound_call_cancel',
])

export const isInlineCardTool = (name: string | undefined) => name !== undefined && inlineCardTools.has(name)

/** How a message takes part in the list. */
export interface MessageLayout {
  /** It has a row of its own. */
  inline: boolean
  /** So many of its tool calls join a group of operations. */
  ops: number
  /** It has tool cards that go into that group. */
  cards: boolean
}

const isVisibleText = (part: TranscriptPart) => !isBlank(partText(part)) && !isSuppressedTextPart(part)

function isInlineUserMessage(message: TranscriptMessage): boolean {
  const parts = partsOf(message)
  const hasAudio = parts.some(({ type }) => type === 'audio')
  // The mark is looked for in the first part alone, and only if that is text. It comes before the
  // visibility tests, so a marked turn has its row even when its text would be suppressed.
  return (
    (parts[0]?.type === 'text' && isMarkedTurn(message, partText(parts[0]))) ||
    parts.some((part) => {
      if (part.type === 'text') {
        // Lets dictated text through where isVisibleText refuses it. With a recording this isn't
        // needed, because the audio part already gives the row.
        const isDictated = !hasAudio && !isHiddenTextPart(part) && hasTranscriptionNote(partText(part))
        return isDictated || isVisibleText(part)
      }
      if (part.type === 'image') return !part.hidden
      return ['audio', 'reasoning', 'tool_use', 'tool_result'].includes(part.type)
    })
  )
}

/** Turns that are drawn as a note or a card, whoever wrote them. */
function isMarkedTurn(message: TranscriptMessage, text: string): boolean {
  const stop = stopReasonOf(message)
  return stop === 'user-stop' || stop === 'disconnect' || machineTurnOf(text, message.id) !== undefined
}

export function messageLayout(message: TranscriptMessage): MessageLayout {
  if (message.role === 'user') return { inline: isInlineUserMessage(message), ops: 0, cards: false }
  if (message.role === 'tool') return toolLayout(partsOf(message))
  if (message.role !== 'assistant') return { inline: true, ops: 0, cards: false }
  const parts = mergeEmptyReasoning(partsOf(message))
  const calls = parts.filter(({ type }) => type === 'tool_use')
  // A call without a name counts as an operation. Calls of 'ls' and 'show_image' in one message
  // give ops 1 and, through the second, a row as well.
  const ops = calls.filter(({ name }) => !isInlineCardTool(name)).length
  const cards =
    ops > 0 || parts.some(({ type, toolName }) => type === 'tool_result' && !isInlineCardTool(toolName))
  // Reasoning earns a row only if the message has no operations, which is why
  // isInlineAssistantPart answers false for it.
  const isReasoningOnly = ops === 0 && parts.some(({ type }) => type === 'reasoning')
  const hasReport = parseTaskReport(message.phoneTaskResult) !== undefined
  return { inline: hasReport || isReasoningOnly || parts.some(isInlineAssistantPart), ops, cards }
}

const isInlineResult = ({ type, toolName }: TranscriptPart) =>
  type === 'tool_result' && isInlineCardTool(toolName)

function toolLayout(parts: readonly TranscriptPart[]): MessageLayout {
  const inline = parts.some(isInlineResult)
  // Results of inline tools alone leave the group without cards, and mixed results give both a row
  // and cards. A message without parts has no row but still reports cards.
  return { inline, ops: 0, cards: !inline || !parts.every(isInlineResult) }
}

function isInlineAssistantPart(part: TranscriptPart): boolean {
  switch (part.type) {
    case 'tool_use':
      return isInlineCardTool(part.name)
    case 'tool_result':
      return isInlineResult(part)
    case 'reasoning':
      return false
    case 'text':
      return isVisibleText(part)
    case 'image':
      return !part.hidden
    // Kinds that aren't listed get a row, so that new content shows up instead of vanishing.
    default:
      return true
  }
}
