import { wavHeaderBytes } from '#media/audio/wav.ts'
import type { RecordingStop } from '../audio/recording.ts'
import type { CallSaveEntry, CallSavePhase } from './CallSaveEntry.ts'

interface NewCall
  extends Pick<
    CallSaveEntry,
    'account' | 'callId' | 'host' | 'peerName' | 'sessionId' | 'startedAt' | 'upsertSupported'
  > {
  keptOn?: 'phone' | undefined
  world?: string | undefined
  now?: number
}

export function newCallSaveEntry({ keptOn, world, now, ...call }: NewCall): CallSaveEntry {
  return {
    ...call,
    ...(keptOn && { keptOn }),
    ...(world === 'workspace' && { world }),
    phase: 'recording',
    transcript: '',
    wallMs: 0,
    pcmBytes: 0,
    seconds: 0,
    segments: 0,
    wavName: `通话-${utcDigits(call.startedAt)}.wav`,
    transferId: call.callId,
    ackedBytes: 0,
    attempts: 0,
    updatedAt: now ?? call.startedAt,
  }
}

/** Year, month, day, hour, minute and second. */
const utcDigits = (time: number) => new Date(time).toISOString().slice(0, 19).replace(/\D/g, '')

/** The parameter that names the session's world; code is the one meant without it. */
export const worldOf = ({ world }: Pick<CallSaveEntry, 'world'>) => (world === 'workspace' ? { world } : {})

export const hasWords = ({ transcript }: Pick<CallSaveEntry, 'transcript'>) => transcript.trim() !== ''

/** Whether it is known what the recording holds. */
export const isCallSaveFinalized = ({ finalized, pcmBytes, recordWritten, nothingToSave }: CallSaveEntry) =>
  finalized ?? (pcmBytes > 0 || recordWritten === true || nothingToSave === true)

/** The computer takes changes to a record, and that is certain. */
export const isDecidedUpsert = ({ upsertSupported, upsertUndecided }: CallSaveEntry) =>
  upsertSupported && !upsertUndecided

/** The computer has all that it will get: only this phone is left to be cleaned up. */
export function isHostSettled(entry: CallSaveEntry): boolean {
  if (entry.attached || entry.nothingToSave) return true
  if (!entry.recordWritten || entry.upsertUndecided) return false
  return !entry.upsertSupported || (entry.pcmBytes === 0 && isCallSaveFinalized(entry))
}

export const savedWithAudio = (entry: CallSaveEntry): boolean =>
  entry.upsertSupported
    ? entry.attached === true
    : entry.landedPath !== undefined && entry.recordWritten === true && !entry.mediaRejected

/** Why a recording ends too early whose app was closed right after the call. */
export const missingEnd = (atBytes: number, atSeconds: number): RecordingStop => ({
  reason: 'tail',
  contextRunning: true,
  atBytes,
  atSeconds,
})

export const wavBytes = ({ pcmBytes }: Pick<CallSaveEntry, 'pcmBytes'>) => wavHeaderBytes + pcmBytes

export function callSaveUploadPercent(entry: CallSaveEntry): number {
  if (entry.phase === 'done' || entry.landedPath) return 100
  return Math.min(100, Math.floor((entry.ackedBytes / wavBytes(entry)) * 100))
}

/** Puts an entry that rests back to where saving goes on. By hand, an upload may begin anew as often as at first. */
export function resumeCallSavePhase(entry: CallSaveEntry, { manual = false } = {}) {
  if (entry.abandonRequested) return
  if (manual) entry.restarts = undefined
  if (entry.phase === 'paused' || entry.phase === 'failed') entry.phase = nextPhase(entry)
  entry.attempts = 0
  entry.failure = undefined
  entry.failedNoteOwed = undefined
}

function nextPhase(entry: CallSaveEntry): CallSavePhase {
  const { hostDir, landedPath, pcmBytes, recordWritten, upsertSupported } = entry
  if (!isCallSaveFinalized(entry) && !entry.nothingToSave) return 'finalize'
  if (isHostSettled(entry)) return 'cleanup'
  if (landedPath) return upsertSupported ? 'attach' : 'record'
  if (!recordWritten && (upsertSupported || pcmBytes === 0)) return 'record'
  if (pcmBytes === 0) return 'cleanup'
  return hostDir ? 'upload' : 'dir'
}

/** Whether saving it goes on by itself. */
export const isRunnable = ({ abandonRequested, phase }: CallSaveEntry) =>
  !abandonRequested && !['recording', 'done', 'failed', 'paused'].includes(phase)
