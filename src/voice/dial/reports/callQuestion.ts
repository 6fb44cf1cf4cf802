import type { CallQuestionReport } from '#shared/calls/callReports.ts'
import type { OutboundDial } from '#shared/calls/dial.ts'
import { formatPhoneNumber } from '#shared/calls/phoneNumber.ts'
import { speakerOf } from '../callLines.ts'

/** What the card of a callee's question shows. */
export function callQuestionView(report: CallQuestionReport) {
  const { dialId, questionId, calleeName: callee, number, question, turns, earlierTurns = 0 } = report
  const recent = turns.map((turn) => ({ speaker: speakerOf(turn), text: turn.content }))
  return { dialId, questionId, callee, number: formatPhoneNumber(number), question, recent, earlierTurns }
}

/** Whether the callee still waits for this answer; that can't be told without a record of the call. */
export function callQuestionState(dial: OutboundDial | undefined, questionId: string) {
  if (!dial) return 'unknown'
  return dial.status === 'in_call' && dial.pendingQuestion?.id === questionId ? 'waiting' : 'closed'
}

const answerTo = (questionId: string, dial: OutboundDial | undefined) =>
  dial?.turns.find((turn) => turn.questionId === questionId && turn.by !== 'assistant')

/** The relay has the user's answer, and the callee is yet to hear it. */
export function isAnswerOnItsWay(questionId: string, dial: OutboundDial | undefined, isFinal: boolean) {
  const own = answerTo(questionId, dial)
  return own !== undefined && !own.delivered && !isFinal
}

/**
 * What the callee was told: the user's answer, from whichever screen. One that was just sent here counts until the
 * record of the whole call says that it never got there.
 */
export function toldAnswer(
  questionId: string,
  dial: OutboundDial | undefined,
  isFinal: boolean,
  sent?: string,
) {
  const own = answerTo(questionId, dial)
  if (own?.delivered) return own.content
  return own && isFinal ? undefined : sent
}
