/*
 * Turns the report of a finished or last seen call into the flat view that its card draws. The
 * outcome gives a first tone and state, which doubts about the report then override, while each
 * turn becomes a transcript line through toLine. Texts stay untranslated here, except in
 * callDurationText, which takes the translator itself.
 */
import type { CallReportTurn, CallResultReport } from '#shared/calls/callReports.ts'
import { formatPhoneNumber } from '#shared/calls/phoneNumber.ts'
import { definedFields } from '#shared/definedFields.ts'
import type { Translate } from '#shared/text/translate.ts'
import { speakerOf } from '../callLines.ts'
import type { CallTone } from '../card/dialCardState.ts'
import { type CallLine, formatText, callResultTexts as texts } from '../dialTexts.ts'

/**
 * The Record type makes the compiler demand an entry for each outcome that the report type knows.
 */
const outcomes: Record<CallResultReport['outcome'], { tone: CallTone; state: string }> = {
  answered: { tone: 'ok', state: texts.answered },
  no_answer: { tone: 'neutral', state: texts.noAnswer },
  busy: { tone: 'neutral', state: texts.busy },
  rejected: { tone: 'neutral', state: texts.rejected },
  powered_off: { tone: 'neutral', state: texts.poweredOff },
  voicemail: { tone: 'neutral', state: texts.voicemail },
  failed: { tone: 'error', state: texts.failed },
  unknown: { tone: 'warn', state: texts.unknown },
  cancelled: { tone: 'neutral', state: texts.cancelled },
}

const hangups = {
  ai: texts.hangupAi,
  callee: texts.hangupCallee,
  user: texts.hangupUser,
  timeout: texts.hangupTimeout,
  unknown: undefined,
}

/** What the card of a call's result says, in words that are yet to be translated. */
export function callResultView(report: CallResultReport) {
  const { outcome, confirmed, hangupBy, turns, retryPlan, retryPlanned } = report
  const isGuess = report.outcomeSource === 'inferred'
  const source = report.transcriptSource === 'played' ? texts.played : texts.modelLog
  // The order of the spreads matters: the warning tone must follow the outcome's own, so a failed
  // call that was merely inferred shows "warn" instead of "error". The first call counts as an
  // attempt, so a plan with times 2 gives maxAttempts 3. The wait needs retryPlanned as well as a
  // plan, and 90 seconds round to 2 minutes.
  return definedFields({
    ...outcomes[outcome],
    ...((!confirmed || isGuess) && { tone: 'warn' as const }),
    callee: report.calleeName,
    number: formatPhoneNumber(report.number),
    principal: report.principal,
    outcomeDetail: report.outcomeDetail,
    failure: report.failure,
    chargedCredits: report.chargedCredits,
    durationSec: report.durationSec,
    durationEstimated: report.durationEstimated,
    omittedTurns: report.omittedTurns,
    scheduledAt: report.scheduledAt,
    batchId: report.batchId,
    batchIndex: report.batchIndex,
    batchSize: report.batchSize,
    hangupBy: hangupBy && hangups[hangupBy],
    note: confirmed ? (isGuess ? texts.inferred : undefined) : texts.notFinal,
    transcriptNote: turns.length > 0 ? source : texts.noSpeech,
    transcript: turns.map(toLine),
    attempt: report.attempt,
    maxAttempts: retryPlan && report.attempt !== undefined ? 1 + retryPlan.times : undefined,
    retryAfterMinutes: retryPlanned && retryPlan ? Math.round(retryPlan.afterSec / 60) : undefined,
  })
}

export type CallResultView = ReturnType<typeof callResultView>

/** The computer shortens long lines. */
const cutPattern = /…\[\+(\d+) chars\]$/

/**
 * The pattern is anchored to the end, so a similar marker in the middle of a line stays as text.
 * An owner's turn counts as delivered unless it is flagged otherwise; other roles get no delivered
 * field at all.
 */
function toLine(turn: CallReportTurn): CallLine {
  const { role, content, interrupted, undelivered } = turn
  const cut = cutPattern.exec(content)
  return {
    speaker: speakerOf(turn),
    text: cut ? content.slice(0, cut.index) : content,
    ...(cut && { omittedChars: Number(cut[1]) }),
    ...(interrupted && { interrupted }),
    ...(role === 'owner' && { delivered: !undelivered }),
  }
}

/**
 * Minutes are the largest unit, so 3700 seconds give 61 minutes and 40 seconds. Below one minute
 * the shorter pattern leaves the minutes out.
 */
export function callDurationText(seconds: number, tr: Translate) {
  const values = { m: Math.floor(seconds / 60), s: seconds % 60 }
  return formatText(tr, values.m > 0 ? '{m} 分 {s} 秒' : '{s} 秒', values)
}
