import { isBlank } from '#shared/text/whitespace.ts'
import type { CallEvent } from './callEvent.ts'

/** One side's words in a call. */
export interface CallTranscriptTurn {
  who: 'user' | 'peer'
  text: string
  /** The time of day, in ms. */
  at: number
  /** How long the call had lasted, in ms. */
  ms?: number
  turnId?: string
  /** Taken from words that were still being recognised; their final text replaces it. */
  provisional?: true
}

/** What has been said in a call so far. A new object each time something changes. */
export interface CallTranscript {
  turns: readonly CallTranscriptTurn[]
  /** The user's words that are still being recognised. */
  pending: string
  pendingId?: string
}

export const emptyCallTranscript: CallTranscript = { turns: [], pending: '' }

/** Opens what the AI had written but never said. */
const unspokenPrefix = '[未念出] '

/** What has been said after one more event. */
export function applyCallTranscriptEvent(
  transcript: CallTranscript,
  event: CallEvent,
  now: number,
  callStart?: number,
): CallTranscript {
  const turnOf = (who: CallTranscriptTurn['who'], text: string, turnId?: string): CallTranscriptTurn => ({
    who,
    text,
    at: now,
    ...(callStart !== undefined && { ms: Math.max(0, now - callStart) }),
    ...(turnId && { turnId }),
  })
  if (event.kind === 'unspoken') {
    if (isBlank(event.text)) return transcript
    return { turns: [...transcript.turns, turnOf('peer', `${unspokenPrefix}${event.text}`)], pending: '' }
  }
  if (event.kind !== 'heard' && event.kind !== 'heardRevision' && event.kind !== 'said') return transcript

  const who = event.kind === 'said' ? 'peer' : 'user'
  const text = event.kind === 'said' ? (event.snapshot ?? event.text) : event.text.trim()
  // Recognising nothing doesn't take back what was recognised before.
  if (event.kind === 'heard' && !text) return transcript
  const known = event.turnId
    ? transcript.turns.findLastIndex((turn) => turn.who === who && turn.turnId === event.turnId)
    : -1
  if (known >= 0) return withTurnChanged(transcript, known, event)
  if (!text || event.kind === 'heardRevision') return transcript

  const { pending, pendingId } = transcript
  const last = transcript.turns.at(-1)
  const isOver = event.kind === 'said' || (pendingId && event.turnId && pendingId !== event.turnId)
  const isCommitted = pending && isOver && (pendingId || last?.who !== 'user' || last.text !== pending)
  const turns = isCommitted
    ? [
        ...transcript.turns,
        { ...turnOf('user', pending, pendingId), ...(pendingId && { provisional: true as const }) },
      ]
    : transcript.turns

  if (event.kind === 'heard' && !event.final) {
    if (!isCommitted && text === pending && event.turnId === pendingId) return transcript
    return { turns, pending: text, ...(event.turnId && { pendingId: event.turnId }) }
  }
  if (!event.turnId && !isCommitted && last?.who === who) {
    if (who === 'user' && last.text === text) return pending ? { turns, pending: '' } : transcript
    if (who === 'peer' && !last.turnId && !last.text.startsWith(unspokenPrefix)) {
      return { turns: [...turns.slice(0, -1), { ...last, text: last.text + text }], pending: '' }
    }
  }
  return { turns: [...turns, turnOf(who, text, event.turnId)], pending: '' }
}

function withTurnChanged(
  transcript: CallTranscript,
  index: number,
  event: Extract<CallEvent, { kind: 'heard' | 'heardRevision' | 'said' }>,
): CallTranscript {
  const { provisional, ...turn } = transcript.turns[index]!
  if (event.kind === 'heard' && !event.final && !provisional) return transcript
  const text = event.kind === 'said' ? (event.snapshot ?? turn.text + event.text) : event.text.trim()
  const isProvisional = provisional && !(event.kind === 'heard' && event.final)
  if (text === turn.text && isProvisional === provisional) return transcript
  const changed = { ...turn, text, ...(isProvisional && { provisional }) }
  return { ...transcript, turns: transcript.turns.map((turn, at) => (at === index ? changed : turn)) }
}

/** The words of a call as its record has them: one line for each turn. */
export const callTranscriptText = ({ turns }: CallTranscript, peerName: string) =>
  turns
    .filter(({ text }) => !isBlank(text))
    .map(({ who, text }) => `**${who === 'user' ? '你' : peerName}**:${text.trim()}`)
    // A line of its own could pass for the record's status or for its recording.
    .map((line) => line.replace(/[\n\r\u2028\u2029]+/g, ' '))
    .join('\n')

interface FinishedCall {
  /** The call has been handed over to be saved before. */
  saved: boolean
  /** All the text that its record would get. */
  transcript: string
  /** There is a recording, or it is known why there is none. */
  hasRecording: boolean
}

/** Whether a call that ended is to be saved now, and whether it counts as saved from then on. */
export function callSaveDecision({ saved, transcript, hasRecording }: FinishedCall) {
  const isWorthIt = !isBlank(transcript) || hasRecording
  return { save: !saved && isWorthIt, latch: saved || isWorthIt }
}
