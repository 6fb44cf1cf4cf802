/*
 * Moves call folders one by one out of the old place, then stores and tells the outcome. moveAll
 * lists the calls, has makeRoom prepare the new place and moveOne take each call; both answer with
 * a reason on failure and nothing on success. Calls with a reason form the legacy set, by which
 * PhoneSpools finds them later. If moveAll rejects, the result is marked uncertain instead.
 */
import { textsReady, tr } from '#i18n/locale.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { PhoneFolder } from '#platform/plugins/filesystem.ts'
import { saveErrorText } from '../callSaveErrors.ts'
import { saveReason, translateSaveReason, withReason } from '../saveReasons.ts'
import { exists, isGone, namesIn, spoolsPath } from './folders.ts'

export interface CallSpoolMigrationResult {
  moved: readonly string[]
  stuck: readonly { callId: string; reason: string }[]
  /** The calls whose recording still lies in the old place. */
  legacy: Set<string>
  /** More of them may lie there than is known. */
  uncertain: boolean
  /** What is wrong with the old place itself. */
  legacyRootError?: string
}

interface Surroundings {
  now(): number
  store: Pick<KeyValueStore, 'set'>
  notify(title: string, body: string, tag: string): void
}

/**
 * Built anew each time, because the legacy set can be changed later.
 */
export const nothingMigrated = (): CallSpoolMigrationResult => ({
  moved: [],
  stuck: [],
  legacy: new Set(),
  uncertain: false,
})

/** Moves the recordings out of the folder that the phone's user sees. What can't be moved stays and is told. */
export async function migrateCallSpools(from: PhoneFolder, to: PhoneFolder, surroundings: Surroundings) {
  const result = await moveAll(from, to).catch((error: unknown) => ({
    ...nothingMigrated(),
    uncertain: true,
    legacyRootError: saveReason('迁移意外中断：{reason}', { reason: saveErrorText(error) }),
  }))
  if (result) report(result, surroundings)
  return result ?? nothingMigrated()
}

/** Nothing when there is nothing to move. */
async function moveAll(from: PhoneFolder, to: PhoneFolder): Promise<CallSpoolMigrationResult | undefined> {
  // Compared with false on purpose: an unreadable root gives undefined, which doesn't prove that
  // the folder is missing.
  const isMissing = async () => (await namesIn(from, ''))?.includes(spoolsPath) === false
  if (await isMissing()) return undefined
  let calls: string[]
  try {
    calls = (await from.list(spoolsPath)).map(({ name }) => name)
  } catch (error) {
    if (await isMissing()) return undefined
    const legacyRootError = saveReason('老位置的录音目录读不了：{reason}', { reason: saveErrorText(error) })
    return { ...nothingMigrated(), uncertain: true, legacyRootError }
  }

  const moved: string[] = []
  const stuck: { callId: string; reason: string }[] = []
  // One obstacle here becomes the reason for every call, and no move is tried.
  const obstacle = calls.length ? await makeRoom(to) : undefined
  for (const callId of calls) {
    const reason = obstacle ?? (await moveOne(from, to, callId))
    if (reason) stuck.push({ callId, reason })
    else moved.push(callId)
  }
  const legacy = new Set(stuck.map(({ callId }) => callId))
  const legacyRootError = stuck.length
    ? undefined
    : await from.removeEmptyFolder(spoolsPath).then(
        () => undefined,
        async (error) =>
          (await isMissing())
            ? undefined
            : saveReason('老位置的空录音目录删不掉：{reason}', { reason: saveErrorText(error) }),
      )
  return { moved, stuck, legacy, uncertain: false, ...(legacyRootError && { legacyRootError }) }
}

/** Answers why nothing can be moved. */
async function makeRoom(to: PhoneFolder) {
  try {
    await to.makeFolder(spoolsPath)
  } catch (error) {
    // Making the folder may fail just because it is there already, which is good enough.
    if (await exists(to, spoolsPath)) return undefined
    return saveReason('建不了新目录：{reason}', { reason: saveErrorText(error) })
  }
}

/** Answers why the call's recording had to stay. */
async function moveOne(from: PhoneFolder, to: PhoneFolder, callId: string) {
  const path = `${spoolsPath}/${callId}`
  // Listed afresh for each call. Without a listing a folder of the same name can't be ruled out,
  // so the call stays.
  const there = await namesIn(to, spoolsPath)
  if (!there) return saveReason('新位置列不出来，未挪')
  if (there.includes(callId)) return saveReason('新位置已有同名目录，未覆盖')
  try {
    // The target is named here rather than taken from "to", so "to" must be the LIBRARY folder for
    // the checks to look in the right place.
    await from.move(path, 'LIBRARY')
  } catch (error) {
    // A move may report an error and still have happened. It counts only if the new place has the
    // call and the old one provably hasn't.
    const isDone = (await exists(to, path)) && (await isGone(from, path))
    if (!isDone) return saveErrorText(error)
  }
  return (await exists(to, path)) ? undefined : saveReason('挪完之后新位置看不到它')
}

function report(
  { moved, stuck, legacyRootError }: CallSpoolMigrationResult,
  { now, store, notify }: Surroundings,
) {
  const record = { at: now(), moved, stuck, ...(legacyRootError && { legacyRootError }) }
  store.set('tovra.iosStorage.callSpool', JSON.stringify(record))
  if (!stuck.length && !legacyRootError) {
    console.info(`[call-spool] iOS spool moved out of Documents: ${moved.length} call(s)`)
    return
  }
  console.warn(
    '[call-spool] iOS spool migration incomplete; recordings left in Documents are still read from there',
    record,
  )
  // Not awaited, so the result doesn't wait for the texts.
  void textsReady().then(() => {
    // A root error is only set when no call is stuck, so one of the two always supplies the
    // reasons.
    const reasons = stuck.length
      ? stuck.map(({ callId, reason }) => withReason(callId, reason, tr))
      : [translateSaveReason(legacyRootError ?? '', tr)]
    notify(tr('有通话录音没能移出「文件」可见的目录'), reasons.join('；'), 'call-spool-migrate')
  })
}
