import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { type DriveQuota, type DriveReply, readDriveReply, readDriveQuota as readQuota } from './records.ts'

const driveQuotaKey = 'tovra.driveQuota'

const rootKey = 'tovra.cache.drive.root'
const groupKey = 'tovra.cache.drive.g.'

/** Where the first page of a drive's root is kept; what an account keeps is read by nobody else. */
const driveCacheKey = (account: string, conv?: string) =>
  `${conv === undefined ? rootKey : groupKey + conv}@${account}`

const quotaKeyOf = (account: string) => `${driveQuotaKey}@${account}`

/** What was in the root at the last visit; nothing unless it can be read. */
export function readDriveCache(store: KeyValueStore, account: string, conv?: string): DriveReply | undefined {
  const kept = parseJson(store.get(driveCacheKey(account, conv)) ?? '')
  return isRecord(kept) ? readDriveReply(kept) : undefined
}

export function writeDriveCache(
  store: KeyValueStore,
  account: string,
  conv: string | undefined,
  { files, folders, quota, trashCount }: DriveReply,
) {
  const listing = { files, folders, ...(conv === undefined && { quota, trashCount }) }
  store.set(driveCacheKey(account, conv), JSON.stringify(listing))
}

/** How full the user's own drive was when it was last asked. */
export const readDriveQuota = (store: KeyValueStore, account: string) =>
  readQuota(parseJson(store.get(quotaKeyOf(account)) ?? ''))

export function saveDriveQuota(store: KeyValueStore, account: string, { used, limit }: DriveQuota) {
  store.set(quotaKeyOf(account), JSON.stringify({ used, limit }))
}

/** Takes away what was kept of an account's files. */
export function removeDriveCopies(store: KeyValueStore, account: string) {
  const isOfDrive = (key: string) =>
    [rootKey, groupKey, driveQuotaKey].some((start) => key.startsWith(start)) && key.endsWith(`@${account}`)
  for (const key of store.keys().filter(isOfDrive)) store.remove(key)
}
