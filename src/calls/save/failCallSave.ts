/*
 * Closes the saving of a call that hit an error. The reason is first kept in the entry and
 * persisted, then lastWrite picks what the computer still needs to hear, and attempt sends it with
 * retries. How that ends decides the rest: the entry either rests as paused, or becomes failed
 * with a notification and the end of the lease. A failure that an existing record couldn't be
 * given stays in failedNoteOwed, and writeOwedFailedNote sends it later. All of them change the
 * same entry, so each change that must outlive the app is followed by persist.
 */
import { tr } from '#i18n/locale.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { isSessionGoneError, isSpoolLost, isTerminalSaveError, saveErrorText } from './callSaveErrors.ts'
import { hasWords, isCallSaveFinalized, isDecidedUpsert, isHostSettled } from './callSaveState.ts'
import { endLease } from './endLease.ts'
import { callSaveBackoffMs, retryDelay } from './retryDelay.ts'
import { saveReason, withReason } from './saveReasons.ts'
import { failedState, writeCallRecord } from './writeCallRecord.ts'

/**
 * The text has to stay the same, character for character, as the one failCallSave adds, or the
 * note remains after the record has been corrected.
 */
const withoutStaleNote = (text: string | undefined) =>
  text?.replace('（电脑上那条记录还显示「正在上传」）', '')

/** So that more can be added to a sentence. */
const withoutEnd = (text: string) => withoutEnding(text, '。.!！ \t\r\n\u3000')

interface LastWrite {
  name: 'failed-state write' | 'transcript-only write'
  mostTries: number
  run(): Promise<unknown>
}

/** "given up": it may work later. "refused": it never will, or isn't worth a second try. */
type WriteEnd = 'none' | 'landed' | 'given up' | 'refused'

/** Saving can't go on: the computer is told as far as that is possible, and then the user. */
export async function failCallSave(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
  error: unknown,
  aborted: () => boolean,
) {
  const reason = saveErrorText(error)
  if (isSpoolLost(error)) entry.spoolLost = true
  explain(entry, reason)
  effects.persist()

  // Read before the attempt, because a write that lands sets recordWritten itself.
  const wasWritten = entry.recordWritten === true
  const write = lastWrite(entry, effects, reason)
  const { end, isSessionGone } = await attempt(write, entry, effects, aborted)
  const isGone = isSessionGone || isSessionGoneError(error)
  // Pausing leaves the words a later chance: resumeCallSavePhase works out the next phase from the
  // entry. With a record already there and its session alive, the call goes on to failed and only
  // the note is owed.
  if (end === 'given up' && (!wasWritten || isGone)) {
    entry.phase = 'paused'
    entry.failure = undefined
    entry.lastError = saveReason('{reason}；通话文字还没保存到电脑上', { reason: withoutEnd(reason) })
    effects.persist()
    return
  }
  // The bare reason is kept, without the remark added below, since this is what is later written
  // into the computer's record.
  entry.failedNoteOwed = end === 'given up' ? reason : undefined
  if (end === 'given up') {
    const text = '{reason}（电脑上那条记录还显示「正在上传」）'
    explain(entry, saveReason(text, { reason: withoutEnd(reason) }))
  } else if (end !== 'landed' && !entry.recordWritten && hasWords(entry)) {
    const isLeft = isDecidedUpsert(entry) || isGone
    const text = isLeft
      ? '{reason}（通话文字还没保存到电脑上）'
      : '{reason}（通话文字还没保存到电脑上；「放弃录音」会只保存通话文字）'
    explain(entry, saveReason(text, { reason: withoutEnd(reason) }))
  }
  entry.phase = 'failed'
  effects.persist()
  const { callId, failure = reason, peerName } = entry
  effects.notify(tr('通话录音保存失败'), withReason(peerName, failure, tr), `call-save-${callId}`)
  await endLease(entry, effects, 'lease end after failure did not land')
}

function explain(entry: CallSaveEntry, failure: string) {
  entry.failure = failure
  entry.lastError = failure
}

/** What the computer is still to be told; nothing when it knows all that it can. */
function lastWrite(entry: CallSaveEntry, effects: CallSaveEffects, reason: string): LastWrite | undefined {
  const { nothingToSave, recordWritten, spoolLost } = entry
  if (isDecidedUpsert(entry)) {
    // While it isn't known what the recording holds, words that no record has yet are reason
    // enough to write.
    const isUnsavedText = !isCallSaveFinalized(entry) && !nothingToSave && hasWords(entry)
    if (isHostSettled(entry) || !(recordWritten || spoolLost || isUnsavedText)) return undefined
    return {
      name: 'failed-state write',
      mostTries: recordWritten || hasWords(entry) ? callSaveBackoffMs.length : 1,
      run: () => writeFailure(entry, effects, reason),
    }
  }
  // Without certain support for changes, a record is written here only once the sound is lost;
  // before that, a text-only record would take the place of the one with the recording.
  if (!spoolLost || recordWritten || !hasWords(entry)) return undefined
  return {
    name: 'transcript-only write',
    mostTries: callSaveBackoffMs.length,
    async run() {
      await writeCallRecord(entry, effects, { kind: 'single' })
      Object.assign(entry, { recordWritten: true, mediaRejected: true, finalized: true })
    },
  }
}

async function writeFailure(entry: CallSaveEntry, effects: CallSaveEffects, reason: string) {
  // The entry changes only after this write has landed, so a failed try leaves it as it was for
  // the next one.
  await writeCallRecord(entry, effects, { kind: 'upsert', recording: failedState(entry, reason) })
  // Of a lost recording nothing is left to be saved: only the phone has to be cleaned up.
  const known = entry.spoolLost
    ? { finalized: true, pcmBytes: 0, segments: 0 }
    : { finalized: isCallSaveFinalized(entry) }
  // Finalized is stored explicitly because isCallSaveFinalized would otherwise take recordWritten
  // as proof. An entry with 0 pcmBytes and no finalized value gets false here, so resuming still
  // starts at finalize.
  Object.assign(entry, known, { recordWritten: true })
}

async function attempt(
  write: LastWrite | undefined,
  { callId }: CallSaveEntry,
  effects: CallSaveEffects,
  aborted: () => boolean,
): Promise<{ end: WriteEnd; isSessionGone?: boolean }> {
  if (!write) return { end: 'none' }
  for (let tries = 1; ; tries++) {
    try {
      await write.run()
      effects.persist()
      return { end: 'landed' }
    } catch (error) {
      effects.log(`[call-save] ${callId} ${write.name} did not land (${tries}): ${saveErrorText(error)}`)
      if (isTerminalSaveError(error)) return { end: 'refused', isSessionGone: isSessionGoneError(error) }
    }
    // A single-try write that fails counts as refused, not given up, so the call ends as failed
    // instead of being paused.
    if (write.mostTries === 1) return { end: 'refused' }
    // With mostTries at 3 there are three runs and two waits. Aborting is checked before and after
    // the wait, but never prevents the first run.
    if (tries >= write.mostTries || aborted()) return { end: 'given up' }
    await effects.sleep(retryDelay(tries))
    if (aborted()) return { end: 'given up' }
  }
}

/** Tells the computer of a failure that it couldn't be told at the time; true when it knows now. */
export async function writeOwedFailedNote(entry: CallSaveEntry, effects: CallSaveEffects): Promise<boolean> {
  const { abandonRequested, callId, failedNoteOwed, phase } = entry
  if (!failedNoteOwed || phase !== 'failed' || abandonRequested) return false
  const settle = () => {
    entry.failedNoteOwed = undefined
    effects.persist()
  }
  // Nothing can or need be told any more, so the debt is dropped without a write.
  if (!isDecidedUpsert(entry) || isHostSettled(entry)) {
    settle()
    return false
  }
  try {
    await writeFailure(entry, effects, failedNoteOwed)
  } catch (error) {
    effects.log(`[call-save] ${callId} owed failed-state write did not land: ${saveErrorText(error)}`)
    // Other errors leave the note owed for a later call.
    if (isTerminalSaveError(error)) settle()
    return false
  }
  entry.failure = withoutStaleNote(entry.failure)
  entry.lastError = withoutStaleNote(entry.lastError)
  settle()
  effects.log(`[call-save] ${callId} owed failed-state write landed`)
  return true
}
