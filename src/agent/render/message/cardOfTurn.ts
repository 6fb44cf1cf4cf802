import type { CallQuestionReport, CallResultReport } from '#shared/calls/callReports.ts'
import type { CallTaskPrompt } from '#shared/calls/taskPrompts.ts'
import type { InboundEnvelope } from '#shared/transcript/envelopes/envelopes.ts'
import { type MachineTurn, machineTurnOf } from '#shared/transcript/envelopes/machineTurn.ts'

/** What phone calls, colleagues and groups hand to the assistant in the place of a user's message. */
export type MachineCardContent =
  | { result: CallResultReport }
  | { question: CallQuestionReport }
  | { mark: InboundEnvelope }
  /** A request of a running call, or its bare words. */
  | { task: CallTaskPrompt }
  | { calledWords: string }

/** The card of such a turn; others are lines between the messages. */
export function cardOf(turn: MachineTurn): MachineCardContent | undefined {
  switch (turn.kind) {
    case 'call-result':
      return { result: turn.report }
    case 'call-question':
      return { question: turn.report }
    case 'call-task':
      return turn.prompt ? { task: turn.prompt } : { calledWords: turn.text }
    case 'letter':
      return { mark: turn.letter }
    case 'group-wake':
      return { mark: { kind: 'group', label: '群聊', from: turn.group, body: turn.text } }
    default:
      return undefined
  }
}

export function machineCard(text: string, messageId: string): MachineCardContent | undefined {
  const turn = machineTurnOf(text, messageId)
  return turn && cardOf(turn)
}
