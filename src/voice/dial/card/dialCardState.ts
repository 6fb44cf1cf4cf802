/*
 * Turns a dial record into a tone, a short state text and the actions the user may take. A final
 * record is judged by its outcome, an open one by its status, and every action starts out
 * forbidden.
 */
import { type DialOutcome, isOutboundCallFinal, type OutboundDial } from '#shared/calls/dial.ts'
import { callCardTexts as texts } from '../dialTexts.ts'

export type CallTone = 'neutral' | 'running' | 'ok' | 'warn' | 'error'

/** How a call stands, in a few words that are yet to be translated. */
export interface CallLook {
  tone: CallTone
  state: string
  note?: string
}

/** How a call stands, and what can be done about it. */
export interface DialCardState extends CallLook {
  final: boolean
  canHangup: boolean
  canCancel: boolean
  canSay: boolean
}

const results: Record<DialOutcome, CallLook> = {
  answered: { tone: 'ok', state: texts.answered },
  no_answer: { tone: 'neutral', state: texts.noAnswerConfirmed },
  busy: { tone: 'neutral', state: texts.busy },
  rejected: { tone: 'neutral', state: texts.rejected },
  powered_off: { tone: 'neutral', state: texts.poweredOff },
  voicemail: { tone: 'neutral', state: texts.voicemail },
  failed: { tone: 'error', state: texts.failed },
  unknown: { tone: 'warn', state: texts.unconfirmed },
  cancelled: { tone: 'neutral', state: texts.cancelled },
}

export function dialCardState(dial: OutboundDial): DialCardState {
  const final = isOutboundCallFinal(dial)
  const nothing = { canHangup: false, canCancel: false, canSay: false }
  // The spread order matters: phaseOf names only the rights it grants, and these override the
  // defaults.
  return { ...nothing, final, ...(final ? resultOf(dial) : phaseOf(dial)) }
}

function phaseOf({ status, callId }: OutboundDial): CallLook & Partial<DialCardState> {
  switch (status) {
    case 'scheduled':
      return { tone: 'neutral', state: texts.scheduled, canCancel: true }
    case 'in_call':
      return { tone: 'running', state: texts.inCall, canHangup: true, canSay: true }
    case 'dialing':
      // Hanging up needs a callId, so a dial that has none yet offers no button.
      return { tone: 'running', state: texts.dialing, canHangup: callId !== undefined }
    // An ended call that is not final yet lands here and still counts as running.
    default:
      return { tone: 'running', state: texts.confirming }
  }
}

function resultOf({ status, outcome, outcomeSource, outcomeDetail, error }: OutboundDial): CallLook {
  if (status === 'cancelled' || outcome === 'cancelled') return results.cancelled
  // Without an outcome, a failed status gives "failed" and any other gives "unknown".
  const result = outcome ?? (status === 'failed' ? 'failed' : 'unknown')
  const isGuess = result === 'answered' && outcomeSource === 'inferred'
  // The error text is used only for failures without a detail. A blank one adds no note.
  const note = outcomeDetail ?? (result === 'failed' && error?.trim())
  return { ...results[result], ...(isGuess && { tone: 'warn' }), ...(note && { note }) }
}
