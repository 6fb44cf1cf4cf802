/*
 * Picks one spool store when the module loads and hands the exported functions' calls to it.
 * Without a DATA folder recordings stay in page memory; on iOS they go to LIBRARY, with DATA as
 * the former place; otherwise DATA is their home.
 */
import { keyValue } from '#platform/keyValue.ts'
import { isIos } from '#platform/native.ts'
import { showNativeNotification } from '#platform/plugins/backgroundService.ts'
import { phoneFolder } from '#platform/plugins/filesystem.ts'
import { type CallSpoolMigrationResult, migrateCallSpools, nothingMigrated } from './migration.ts'
import { PageSpools } from './PageSpools.ts'
import { PhoneSpools } from './PhoneSpools.ts'
import type { SpoolStore } from './SpoolStore.ts'

const data = phoneFolder('DATA')
const library = isIos ? phoneFolder('LIBRARY') : undefined

let migrated: Promise<CallSpoolMigrationResult> | undefined

/** Takes older recordings out of what an iPhone shows of the app's files; once for each start of the app. */
export function callSpoolMigration() {
  // The promise itself is kept, so callers that come during the move join it instead of starting
  // another. They also share one result, whose legacy set shrinks as PhoneSpools deletes
  // recordings.
  migrated ??=
    data && library
      ? migrateCallSpools(data, library, {
          now: Date.now,
          store: keyValue,
          notify: showNativeNotification,
        })
      : Promise.resolve(nothingMigrated())
  return migrated
}

function spoolsHere(): SpoolStore {
  if (!data) return new PageSpools()
  return library
    ? new PhoneSpools(library, { folder: data, migration: callSpoolMigration })
    : new PhoneSpools(data)
}

const spools = spoolsHere()

export const createCallSpool = (callId: string) => spools.create(callId)
export const readCallSpoolSegment = (callId: string, index: number) => spools.readSegment(callId, index)
export const countCallSpool = (callId: string) => spools.count(callId)
export const deleteCallSpool = (callId: string) => spools.delete(callId)
export const listCallSpools = () => spools.list()
