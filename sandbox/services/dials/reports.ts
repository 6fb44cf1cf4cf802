/*
 * Turns a call into the English text that a computer puts into the conversation. One report is for
 * a call that is over, the other for a question the callee has just asked. Both build a list of
 * lines and share the helpers that name the speaker and shorten what was said. The result keeps
 * the first lines of the transcript, the question the latest ones, since these lead up to it.
 */
import type { Dial, Outcome } from './PhoneCall.ts'

/**
 * The Record type demands an entry for each Outcome, so a new outcome doesn't compile until it has
 * words here.
 */
const outcomes: Record<Outcome, string> = {
  answered: 'answered',
  no_answer: 'not answered',
  busy: 'line busy',
  rejected: 'rejected by the callee',
  powered_off: 'phone switched off or out of service',
  voicemail: 'reached voicemail or a call-answering assistant',
  failed: 'the call did not go through',
  cancelled: 'cancelled before it was placed',
}
const parties = { ai: 'our phone AI', callee: 'the callee', user: 'the user (hang-up button)' }

/**
 * Turns that are neither the AI's nor the callee's were added during the call; for those, by tells
 * whether the assistant or the user did it.
 */
const speakerOf = ({ role, by }: Dial['turns'][number]) => {
  if (role === 'assistant') return 'AI'
  if (role === 'user') return 'Callee'
  return by === 'assistant'
    ? 'Assistant (added mid-call through outbound_call_say / outbound_call_answer, as an instruction to the phone AI)'
    : 'User (added mid-call, as an instruction to the phone AI)'
}

/** Reports leave out what the assistant can look up. */
const mostLines = { result: 6, question: 4 }
const mostCharacters = 120

function lineOf(turn: Dial['turns'][number]) {
  // Line breaks become spaces, so that a turn stays on one line of the report.
  const words = turn.content.replace(/\s+/g, ' ')
  const rest = words.length - mostCharacters
  // A turn of 150 characters shows its first 120, then "…[+30 chars]".
  return `${speakerOf(turn)}: ${rest > 0 ? `${words.slice(0, mostCharacters)}…[+${rest} chars]` : words}`
}

/**
 * Used for results alone: while a call is still on, an undelivered line may yet get through.
 */
const withFate = (turn: Dial['turns'][number]) => {
  const isLost = turn.role === 'owner' && !turn.delivered
  return lineOf(turn) + (isLost ? ' [never reached the phone AI — the call ended first]' : '')
}

/**
 * The kind brings its own trailing space: lines(1) gives "1 line", lines(3, 'more ') gives "3 more
 * lines".
 */
const lines = (count: number, kind = '') => `${count} ${kind}line${count === 1 ? '' : 's'}`

/**
 * Shifts the time by eight hours and reads it as UTC, which doesn't depend on the time zone of the
 * machine: 22:30 UTC becomes 06:30 on the next day.
 */
const beijingMinute = (time: number) =>
  new Date(time + 8 * 3_600_000).toISOString().slice(0, 16).replace('T', ' ')

/** What a computer writes into the conversation once a call is over. */
export function resultReport(dial: Dial & { nextRetry?: object }) {
  const { id, durationSec = 0, retryPlan, batchId } = dial
  const turns = dial.turns.slice(0, mostLines.result)
  const omitted = dial.turns.length - turns.length
  // 125 seconds give "2 min 5 s", and 45 give "45 s".
  const duration = `${durationSec >= 60 ? `${Math.floor(durationSec / 60)} min ` : ''}${durationSec % 60} s`
  const transcript =
    turns.length > 0
      ? `${lines(turns.length)}, as played on the line. "Callee" lines are speech recognition and may contain homophone errors.`
      : 'none — no speech was recorded (as played on the line).'
  return [
    `[Phone call result — dial ${id}]`,
    `Outcome: ${outcomes[dial.outcome!]}`,
    dial.outcomeSource && "Outcome source: the carrier's call report",
    dial.hangupBy && `Hung up by: ${parties[dial.hangupBy]}`,
    `Callee: ${dial.calleeName}`,
    `Number: ${dial.to}`,
    `On behalf of: ${dial.principal}`,
    durationSec > 0 && `Duration: ${duration}`,
    dial.chargedCredits && `Line fee charged: ${dial.chargedCredits} credits`,
    batchId && `Batch: ${batchId} (call ${dial.batchIndex} of ${dial.batchSize} placed together)`,
    dial.scheduledAt && `Scheduled for: ${beijingMinute(dial.scheduledAt)} (Asia/Shanghai)`,
    retryPlan &&
      `Retry plan: if not answered, busy or switched off, call again ${Math.round(retryPlan.afterSec / 60)} min later, at most ${retryPlan.times} more time${retryPlan.times === 1 ? '' : 's'}`,
    `Attempt: ${dial.attempt}${retryPlan ? ` of up to ${retryPlan.times + 1}` : ''}${dial.retryOf ? ` (retry of dial ${dial.retryOf})` : ''}`,
    dial.nextRetry &&
      'Next attempt: planned by the server per the retry plan; its result arrives as its own message',
    `Transcript: ${transcript}`,
    ...turns.map(withFate),
    omitted > 0 &&
      `[${lines(omitted, 'more ')} not included here; the full transcript stays on the server under dial ${id}]`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** What it writes as soon as the callee wants to know something. */
export function questionReport({ id, calleeName, to, principal, pendingQuestion, turns }: Dial) {
  // Of six turns the last four are shown, and the gap reads "(the 2 earlier lines left out)".
  const recent = turns.slice(-mostLines.question)
  const earlier = turns.length - recent.length
  const gap = earlier > 0 ? ` (the ${lines(earlier, 'earlier ')} left out)` : ''
  return [
    `[Phone call question — dial ${id}, question ${pendingQuestion!.id}]`,
    `Callee: ${calleeName}`,
    `Number: ${to}`,
    `On behalf of: ${principal}`,
    `Question: ${pendingQuestion!.text}`,
    `Call so far: ${recent.length > 0 ? lines(recent.length) + gap : 'no lines recorded yet'}`,
    ...recent.map(lineOf),
  ].join('\n')
}
