import { isHostReplyError } from '#relay/errors.ts'
import { isRecord } from '#shared/records.ts'
import { recordingStopText } from '../audio/recordingStopText.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { CallSaveTerminalError, isNotSent } from './callSaveErrors.ts'
import { worldOf } from './callSaveState.ts'
import { findCallRecord } from './findCallRecord.ts'
import { saveReason } from './saveReasons.ts'

/** What the record says about the recording. */
export type RecordingState =
  | { state: 'pending' }
  | { state: 'none'; reason: string }
  | { state: 'failed'; reason: string; keptOn?: 'phone' }

/** "upsert" writes or changes the call's one record; older computers add a record with each "single" write. */
type CallRecordForm =
  { kind: 'upsert'; recording?: RecordingState; wavPath?: string } | { kind: 'single'; wavPath?: string }

const writeTimeoutMs = 30_000

export const failedState = (
  { keptOn, spoolLost }: CallSaveEntry,
  reason: string,
): Extract<RecordingState, { state: 'failed' }> => ({
  state: 'failed',
  reason,
  ...(keptOn && !spoolLost && { keptOn }),
})

/** Writes the call's record on the computer; the answer is the path of the recording that it has taken. */
export async function writeCallRecord(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
  form: CallRecordForm,
): Promise<string | undefined> {
  const { pcmBytes, peerName, seconds, sessionId, transcript, wallMs } = entry
  const params = {
    sessionId,
    ...worldOf(entry),
    transcript,
    peerName,
    seconds: pcmBytes > 0 ? seconds : wallMs / 1000,
    ...(form.wavPath && { wavPath: form.wavPath }),
  }
  if (form.kind === 'single') return writeOnce(entry, effects, params)
  const { callId, interrupted, stopped } = entry
  return send(effects, {
    ...params,
    callId,
    ...(form.recording && { recording: form.recording }),
    ...(stopped && {
      truncatedAtSeconds: stopped.atSeconds,
      truncatedReason: recordingStopText(stopped),
    }),
    ...(interrupted && { interrupted }),
  })
}

async function send(effects: CallSaveEffects, params: Record<string, unknown>) {
  const reply = await effects.command('call.saveRecord', params, writeTimeoutMs)
  if (!isRecord(reply) || reply.ok !== true) throw new Error(saveReason('电脑没有写入通话记录'))
  return typeof reply.path === 'string' && reply.path ? reply.path : undefined
}

interface SingleWrite extends Record<string, unknown> {
  wavPath?: string
}

async function writeOnce(entry: CallSaveEntry, effects: CallSaveEffects, params: SingleWrite) {
  const { recordSent, upsertSupported, upsertUndecided } = entry
  if (upsertUndecided) {
    entry.upsertUndecided = undefined
    entry.upsertSupported = false
    effects.persist()
  }
  const path = await sendOnce(entry, effects, params).catch((error: unknown) => {
    // Where it surely wasn't written, all is as before.
    if (isNotSent(error) || isHostReplyError(error)) entry.recordSent = recordSent
    if (isNotSent(error)) Object.assign(entry, { upsertSupported, upsertUndecided })
    effects.persist()
    throw error
  })
  const { wavPath } = params
  if (!wavPath || path) return path
  entry.recordWritten = true
  entry.mediaRejected = true
  effects.persist()
  throw new CallSaveTerminalError(
    saveReason('电脑拒绝了录音路径 {path}（通话文字已存成一条不带录音的记录，录音文件留在电脑上）', {
      path: wavPath,
    }),
  )
}

/** After a write without an answer the record may be there already, and a second one would stay for ever. */
async function sendOnce(entry: CallSaveEntry, effects: CallSaveEffects, params: SingleWrite) {
  const written = entry.recordSent && (await findCallRecord(entry, effects))
  if (written) return written.hasRecording ? params.wavPath : undefined
  entry.recordSent = true
  effects.persist()
  return send(effects, params)
}
