import { isRecord, readRows } from '#shared/records.ts'
import { callMarkerKind } from '#shared/transcript/callMarkers.ts'
import { readMessage } from '#shared/transcript/readMessage.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { hasWords, worldOf } from './callSaveState.ts'
import { saveReason } from './saveReasons.ts'

/** What was said after the call lies behind its record. */
const lookBack = 60
/** The clocks of phone and computer differ. */
const clockSkewMs = 10 * 60_000

/** Looks for a call's record where records don't bear the call's id: by its recording, else by its words. */
export async function findCallRecord(entry: CallSaveEntry, effects: CallSaveEffects) {
  const { sessionId, startedAt, transcript, wavName } = entry
  const params = { id: sessionId, tail: lookBack, ...worldOf(entry) }
  const reply = await effects.command('sessions.get', params, 20_000)
  if (!isRecord(reply) || !Array.isArray(reply.messages)) throw new Error(saveReason('读不到电脑上的对话'))
  const records = readRows(reply.messages, (row) => {
    const message = readMessage(row)
    const text = visibleText(message)
    const isEarlier = (message.createdAt ?? startedAt) < startedAt - clockSkewMs
    return callMarkerKind(text) === 'record' && !isEarlier ? text : undefined
  })
  const recordingName = wavName.replace(/\.wav$/, '')
  const namesRecording = (text: string) => /^[ \t]*MEDIA:.*$/m.exec(text)?.[0].includes(recordingName)
  if (records.some(namesRecording)) return { hasRecording: true }
  const hasItsWords = (text: string) =>
    hasWords(entry) ? text.includes(transcript.trim()) : !/^\*\*.+\*\*:/m.test(text)
  return records.some((text) => !text.includes('MEDIA:') && hasItsWords(text))
    ? { hasRecording: false }
    : undefined
}
