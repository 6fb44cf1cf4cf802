/*
 * Settles the computer's record first, then deletes the recording and ends the lease. If the
 * record can't be written now but may be later, an error leaves the recording in place and the
 * caller tries again. What has been done is noted in the entry, so a new try skips it.
 */
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { causeText, isHostGone, isTerminalSaveError, saveErrorText } from './callSaveErrors.ts'
import { hasWords, isHostSettled } from './callSaveState.ts'
import { endLease } from './endLease.ts'
import { saveReason } from './saveReasons.ts'
import { writeCallRecord } from './writeCallRecord.ts'

/** What became of the record on the computer; the reason says why there is none. */
type AbandonedRecord =
  { note: 'none' | 'written' | 'transcript'; reason?: undefined } | { note: 'no-record'; reason: string }

/** Gives a recording up: the computer's record says so, then the phone forgets it. Fails when that has to be tried again. */
export async function abandonCallSave(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
): Promise<AbandonedRecord> {
  const { attached, nothingToSave, recordWritten, upsertUndecided } = entry
  entry.failedNoteOwed = undefined
  // A record exists that doesn't name the recording, and whether it can be changed isn't known
  // yet. Going on would delete the recording while that record stays as it is.
  if (upsertUndecided && recordWritten && !attached && !nothingToSave) {
    throw new Error(saveReason('那台电脑还没报版本，暂时不知道它上面的通话记录该怎么改'))
  }
  const record = await noteOnHost(entry, effects)
  await effects.deleteSpool()
  await endLease(entry, effects, 'lease end after abandon did not land (host TTL reclaims)')
  return record
}

async function noteOnHost(entry: CallSaveEntry, effects: CallSaveEffects): Promise<AbandonedRecord> {
  if (isHostSettled(entry)) return { note: 'none' }
  if (entry.upsertSupported) {
    if (entry.abandonNoteWritten) return { note: 'written' }
    return write(entry, effects, {
      note: 'written',
      missing: 'abandon: host has no writable record',
      problem: '电脑上的通话记录没能改成「已放弃」：{reason}',
      run: () =>
        writeCallRecord(entry, effects, {
          kind: 'upsert',
          recording: { state: 'failed', reason: saveReason('已放弃') },
        }),
    })
  }
  // This computer takes no changes to a record, so one that is already there stays. Otherwise the
  // words are saved without the recording, if there are any.
  if (entry.recordWritten || !hasWords(entry)) return { note: 'none' }
  return write(entry, effects, {
    note: 'transcript',
    missing: 'abandon (legacy host): no writable session',
    problem: '通话文字没能保存到电脑上：{reason}',
    async run() {
      await writeCallRecord(entry, effects, { kind: 'single' })
      entry.recordWritten = true
    },
  })
}

interface AbandonWrite {
  note: 'written' | 'transcript'
  /** For the log, when the computer can take no record. */
  missing: string
  /** For the user, when it may work later. */
  problem: '电脑上的通话记录没能改成「已放弃」：{reason}' | '通话文字没能保存到电脑上：{reason}'
  run(): Promise<unknown>
}

async function write(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
  { missing, note, problem, run }: AbandonWrite,
): Promise<AbandonedRecord> {
  try {
    await run()
  } catch (error) {
    const reason = saveErrorText(error)
    // Only errors that may pass stop the abandoning. If the computer is gone or refuses for good,
    // waiting won't help and the recording is deleted all the same.
    if (!isTerminalSaveError(error) && !isHostGone(error)) throw new Error(saveReason(problem, { reason }))
    effects.log(`[call-save] ${entry.callId} ${missing} (${reason}); deleting the spool as asked`)
    return { note: 'no-record', reason }
  }
  // Stored before the recording is deleted: if the deletion fails or the app closes, the next try
  // doesn't write the record again.
  entry.abandonNoteWritten = true
  effects.persist()
  return { note }
}

/** Why a recording isn't given up yet. */
export function abandonProblem({ abandonNoteWritten, upsertSupported }: CallSaveEntry, error: unknown) {
  // The flag tells which step failed: without it the abandoning as a whole is unfinished, with it
  // the record is settled and only the file on the phone remains.
  if (!abandonNoteWritten) return saveReason('放弃未完成：{reason}', { reason: saveErrorText(error) })
  const reason = causeText(error)
  return upsertSupported
    ? saveReason('通话记录已改成「已放弃」，但删除手机上的录音文件失败：{reason}；之后会再删', { reason })
    : saveReason('通话文字已存成一条不带录音的记录，但删除手机上的录音文件失败：{reason}；之后会再删', {
        reason,
      })
}
