/*
 * Drives the saving of an ended call as a loop over phases: each step does one piece of work and
 * returns the phase that follows. With early records the path is finalize, record, dir, upload,
 * attach, cleanup; an older computer gets its only record after the upload. Flags and results live
 * in the entry, which is persisted after each step and each failure. An error either ends the
 * call, leads to a wait and another try of the same phase, or, after too many tries, pauses it.
 */
import { filledText, isRecord } from '#shared/records.ts'
import { recordingStopText } from '../audio/recordingStopText.ts'
import type { CallSaveEffects, CallSaveEntry, CallSavePhase } from './CallSaveEntry.ts'
import {
  CallSaveRecheckError,
  CallSaveTerminalError,
  isTerminalSaveError,
  saveErrorText,
} from './callSaveErrors.ts'
import { hasWords, missingEnd, worldOf } from './callSaveState.ts'
import { endLease } from './endLease.ts'
import { failCallSave } from './failCallSave.ts'
import { retryDelay } from './retryDelay.ts'
import { saveReason } from './saveReasons.ts'
import { uploadCallRecording } from './uploadCallRecording.ts'
import { type RecordingState, writeCallRecord } from './writeCallRecord.ts'

const mostTries = 5

interface MachineOptions {
  /** The account has changed: everything stays as it is until it returns. */
  aborted?(): boolean
}

type Step = (entry: CallSaveEntry, effects: CallSaveEffects, aborted: () => boolean) => Promise<CallSavePhase>

/**
 * Brings a call that has ended to its computer, one step after the other, until it is done or has to rest. The entry is
 * changed in place and kept after each step: whenever the app is closed, the next run goes on from there.
 */
export async function callSaveMachine(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
  { aborted = () => false }: MachineOptions = {},
): Promise<CallSaveEntry> {
  // There is no step for a call still being recorded, so without this an interrupted one would
  // never be saved.
  if (entry.phase === 'recording' && entry.interrupted) entry.phase = 'finalize'
  // Looked at only between steps: a request to give up lets the running step end first.
  while (!aborted() && !entry.abandonRequested) {
    const step = steps[entry.phase]
    if (!step) break
    try {
      const next = await step(entry, effects, aborted)
      // Attempts count per phase, so trouble in one phase doesn't use up the tries of the next.
      Object.assign(entry, { phase: next, attempts: 0, lastError: undefined, updatedAt: effects.now() })
      effects.persist()
    } catch (error) {
      // An error after a change of account says nothing about the call, so neither its phase nor
      // its attempts change.
      if (aborted()) {
        entry.updatedAt = effects.now()
        effects.persist()
        break
      }
      if (isTerminalSaveError(error)) {
        await failCallSave(entry, effects, error, aborted)
        break
      }
      await waitAfter(error, entry, effects)
    }
  }
  return entry
}

async function waitAfter(error: unknown, entry: CallSaveEntry, effects: CallSaveEffects) {
  const isRecheck = error instanceof CallSaveRecheckError
  entry.lastError = saveErrorText(error)
  if (!isRecheck) entry.attempts++
  // The fifth counted failure pauses the call and skips the wait. A recheck isn't counted, but
  // still waits as if it were one more try: with 0 attempts it takes the delay for 1.
  if (entry.attempts >= mostTries) entry.phase = 'paused'
  effects.persist()
  if (entry.phase !== 'paused') await effects.sleep(retryDelay(entry.attempts + (isRecheck ? 1 : 0)))
}

/** Each gives the phase that follows. Where there is none, the machine rests. */
const steps: Partial<Record<CallSavePhase, Step>> = {
  finalize,
  record: (entry, effects) =>
    entry.upsertSupported ? writeEarlyRecord(entry, effects) : writeOnlyRecord(entry, effects),
  dir: askForFolder,
  async upload(entry, effects, aborted) {
    await uploadCallRecording(entry, effects, { aborted })
    return afterLanding(entry)
  },
  attach: attachRecording,
  cleanup: cleanUp,
}

async function finalize(entry: CallSaveEntry, effects: CallSaveEffects): Promise<CallSavePhase> {
  const result = await effects.finalizeSpool()
  if (result) {
    const { pcmBytes, seconds, segments, stopped } = result
    // A stop noted earlier survives when the result has none, because an undefined value isn't
    // spread over it.
    Object.assign(entry, { pcmBytes, seconds, segments, ...(stopped && { stopped }) })
  }
  entry.finalized = true
  const { interrupted, pcmBytes, recordingFailure, stopped, upsertSupported } = entry
  if (!pcmBytes && !hasWords(entry) && !recordingFailure && !stopped && !interrupted) {
    entry.nothingToSave = true
    return 'cleanup'
  }
  // An older computer with sound waiting needs the file first, as its single record must name it.
  // Without sound there is no file to wait for.
  return upsertSupported || !pcmBytes ? 'record' : 'dir'
}

/** The words are safe on the computer before the long upload begins. */
async function writeEarlyRecord(entry: CallSaveEntry, effects: CallSaveEffects): Promise<CallSavePhase> {
  // A noted stop wins; the missing end is used only when the entry has none and its end is still
  // pending.
  const { endIsPending, pcmBytes, recordingFailure, stopped = endIsPending && missingEnd(0, 0) } = entry
  const missing = recordingFailure || (stopped && recordingStopText(stopped)) || saveReason('没有录到声音')
  const recording: RecordingState = pcmBytes ? { state: 'pending' } : { state: 'none', reason: missing }
  await writeCallRecord(entry, effects, { kind: 'upsert', recording })
  entry.recordWritten = true
  return pcmBytes ? 'dir' : 'cleanup'
}

async function writeOnlyRecord(entry: CallSaveEntry, effects: CallSaveEffects): Promise<CallSavePhase> {
  const { landedPath, recordWritten } = entry
  // When this phase is run again after the record was written, the flag keeps a second one from
  // being added.
  if (!recordWritten) {
    await writeCallRecord(entry, effects, { kind: 'single', ...(landedPath && { wavPath: landedPath }) })
    entry.recordWritten = true
  }
  return 'cleanup'
}

async function askForFolder(entry: CallSaveEntry, effects: CallSaveEffects): Promise<CallSavePhase> {
  const params = { sessionId: entry.sessionId, ...worldOf(entry) }
  const reply = await effects.command('call.recordDir', params, 20_000)
  const dir = isRecord(reply) && filledText(reply.dir)
  if (!dir) throw new Error(saveReason('电脑没有给出录音目录'))
  entry.hostDir = dir
  // A recording that has already landed isn't uploaded again.
  return entry.landedPath ? afterLanding(entry) : 'upload'
}

const afterLanding = ({ upsertSupported }: CallSaveEntry): CallSavePhase =>
  upsertSupported ? 'attach' : 'record'

async function attachRecording(entry: CallSaveEntry, effects: CallSaveEffects): Promise<CallSavePhase> {
  const { landedPath = '' } = entry
  const path = await writeCallRecord(entry, effects, { kind: 'upsert', wavPath: landedPath })
  // An empty answer means the path wasn't accepted, and repeating it would change nothing, so the
  // call fails at once.
  if (!path) throw new CallSaveTerminalError(saveReason('电脑拒绝了录音路径 {path}', { path: landedPath }))
  entry.attached = true
  return 'cleanup'
}

async function cleanUp(entry: CallSaveEntry, effects: CallSaveEffects): Promise<CallSavePhase> {
  // If the deletion throws, the phase stays at cleanup and is tried again before the lease is
  // ended.
  await effects.deleteSpool()
  if (!entry.nothingToSave) await endLease(entry, effects, 'lease end failed (host TTL reclaims)')
  return 'done'
}
