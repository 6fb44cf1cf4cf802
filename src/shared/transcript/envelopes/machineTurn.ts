/*
 * Decides whether a turn was written by a machine and, if so, which kind, by trying one parser
 * after another and returning the first that matches. The order matters because some checks
 * overlap, and the broad one for background notices comes last. The id of the message opens the
 * two readings for groups, which are skipped for other turns.
 */
import {
  type CallQuestionReport,
  type CallResultReport,
  parseCallQuestionReport,
  parseCallResultReport,
} from '#shared/calls/callReports.ts'
import { type CallTaskPrompt, parseCallTaskPrompt } from '#shared/calls/taskPrompts.ts'
import { callMarkerKind, stripCallToolMarker } from '../callMarkers.ts'
import { type InboundEnvelope, parseInboundEnvelope } from './envelopes.ts'
import { parseGroupWake, parseWorkbenchOrigin, type WorkbenchOrigin } from './groupTurns.ts'
import { isBackgroundNotice, isContinuationSummary } from './machineText.ts'

/** What computers, calls, colleagues and groups put in the place of a user's message. */
export type MachineTurn =
  | { kind: 'summary' | 'background' }
  | { kind: 'call-result'; report: CallResultReport }
  | { kind: 'call-question'; report: CallQuestionReport }
  | { kind: 'call-task'; text: string; prompt?: CallTaskPrompt }
  | { kind: 'letter'; letter: InboundEnvelope | WorkbenchOrigin }
  | { kind: 'group-wake'; group: string; text: string }

/** Tells by its text and the id of its message whether a machine wrote a turn; nothing for the user's own words. */
export function machineTurnOf(text: string, messageId = ''): MachineTurn | undefined {
  // Must come before the check for background notices, which takes the opening of a continued
  // session too and would turn such a summary into a notice.
  if (isContinuationSummary(text)) return { kind: 'summary' }
  const result = parseCallResultReport(text)
  if (result) return { kind: 'call-result', report: result }
  const question = parseCallQuestionReport(text)
  if (question) return { kind: 'call-question', report: question }

  const isFromGroup = messageId.startsWith('group:')
  // The workbench goes first for a group's message; an ordinary envelope is tried when it finds
  // nothing.
  const letter = (isFromGroup ? parseWorkbenchOrigin(text) : undefined) ?? parseInboundEnvelope(text)
  if (letter) return { kind: 'letter', letter }
  const wake = isFromGroup ? parseGroupWake(text) : undefined
  if (wake) return { kind: 'group-wake', ...wake }

  const isTask = callMarkerKind(text) === 'tool'
  const task = isTask ? stripCallToolMarker(text) : text
  const prompt = parseCallTaskPrompt(task)
  // The marker is enough by itself, and then `prompt` may be undefined. Without the marker the
  // text has to parse as a task.
  if (prompt || isTask) return { kind: 'call-task', text: task, prompt }
  return isBackgroundNotice(text) ? { kind: 'background' } : undefined
}
