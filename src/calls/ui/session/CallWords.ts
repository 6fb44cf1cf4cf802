/*
 * Keeps the transcript of a call and whether the user is speaking, both brought up to date by hear
 * for each event.
 */
import { countCodePoints } from '#shared/text/codePoints.ts'
import type { CallEvent } from '../../engine/callEvent.ts'
import {
  applyCallTranscriptEvent,
  type CallTranscript,
  emptyCallTranscript,
} from '../../engine/callTranscript.ts'
import type { CallLog } from './callLog.ts'

/** Who says what in a call. */
export class CallWords {
  transcript: CallTranscript = emptyCallTranscript
  isUserSpeaking = false

  constructor(
    private readonly startedAt: number,
    private readonly trace: CallLog['trace'],
  ) {}

  /** Takes an event in; whether it has changed what was said. */
  hear(event: CallEvent, now: number): boolean {
    if (event.kind === 'barge' && !event.playbackOnly) this.isUserSpeaking = true
    if (event.kind === 'userSpeaking') this.isUserSpeaking = event.on
    // Words still open to correction count as speaking; the final ones end it.
    if (event.kind === 'heard') this.isUserSpeaking = !event.final

    const before = this.transcript
    this.transcript = applyCallTranscriptEvent(before, event, now, this.startedAt)
    // Compares identity, so an event that changes nothing has to give back the same object.
    if (this.transcript === before) return false
    // Traces added turns only, by length: from 3 turns to 4, slice(3) yields one.
    for (const { who, text } of this.transcript.turns.slice(before.turns.length)) {
      const chars = countCodePoints(text)
      this.trace(`line.${who}`, who === 'user' ? { chars, final: Number(event.kind === 'heard') } : { chars })
    }
    return true
  }
}
